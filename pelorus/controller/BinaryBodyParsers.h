#pragma once

#include "pelorus/controller/ICommandBodyParser.h"

namespace pelorus {

// The few bodies that are no XML. Each holds one message; those that answer a request also hold its result.

/// An operation of a camera's pan-tilt-zoom unit, and the answer to it.
class PTZOperationBodyParser : public ICommandBodyParser {
public:
    bool createCommandBody(const BodyList& messages, std::string& body) const override;
    bool parseCommandBody(std::string_view body, BodyList& messages) const override;
};

/// A piece of a file on the device.
class FileReadDataCommandBodyParser : public ICommandBodyParser {
public:
    bool createCommandBody(const BodyList& messages, std::string& body) const override;
    bool parseCommandBody(std::string_view body, BodyList& messages) const override;
};

/// Bytes for a serial port of the device.
class COMWriteDataCommandBodyParser : public ICommandBodyParser {
public:
    bool createCommandBody(const BodyList& messages, std::string& body) const override;
    bool parseCommandBody(std::string_view body, BodyList& messages) const override;
};

/// A picture.
class RemoteSnapshotRespBodyParser : public ICommandBodyParser {
public:
    bool createCommandBody(const BodyList& messages, std::string& body) const override;
    bool parseCommandBody(std::string_view body, BodyList& messages) const override;
};

}  // namespace pelorus
