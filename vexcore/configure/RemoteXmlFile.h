#pragma once

#include "base/xml/DomainXmlNode.h"
#include "vexcore/RemoteTextFile.h"

namespace vexcore {

/// An XML file on a device as a tree: read when it opens, written back when it closes.
class RemoteXmlFile {
public:
    enum OpenMode { toRead = 1, toChange = 2, toReplace = 3 };

    explicit RemoteXmlFile(const DeviceInfoEx& device) : file_(device) {}

    /// Result::DeviceFailed for a file that is damaged; an empty one has no tree yet. After any failure nothing is
    /// written.
    int open(const char* name, OpenMode mode);
    /// A failure to write leaves the file open, to try again.
    int close();

    bool getConfigNode(quenor::SafePointer<quenor::DomainXmlNode>& node) const;
    void setConfigNode(const quenor::SafePointer<quenor::DomainXmlNode>& node) { tree_ = node; }

private:
    RemoteTextFile file_;
    OpenMode mode_ = toRead;
    quenor::SafePointer<quenor::DomainXmlNode> tree_;
};

}  // namespace vexcore
