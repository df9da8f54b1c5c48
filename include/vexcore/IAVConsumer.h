#pragma once

#include "platform/Export.h"

namespace vexcore {

class AVData;

/// An application derives from this to get the frames of a stream that the library keeps running.
class VEXCORE_API IAVConsumer {
public:
    virtual ~IAVConsumer() = default;

    /// Gets each frame; it is valid during the call. After anything but 0 this consumer gets no more. The consumers of
    /// a stream are called one after another, so a slow one holds up all.
    virtual int consume(AVData* frame) = 0;

    /// Tells the consumers of one stream apart: each needs an id of its own.
    int getConsumerId() const { return consumerId_; }
    void setConsumerId(int id) { consumerId_ = id; }

private:
    int consumerId_ = 0;
};

}  // namespace vexcore
