#pragma once

namespace vexcore {

class RecordInfo;

/// A recording that is read in pieces. Each belongs to the retriever and is valid until the next call. One thread uses
/// it; any may close it, and whoever waits there returns.
class IRetriever {
public:
    virtual ~IRetriever() = default;
    virtual int open(const RecordInfo& info, bool flag) = 0;
    /// A file of the FTP store behind the device.
    virtual int open(const char* fileName) = 0;
    /// The piece's length; 0 at the end, Result::TookTooLong while nothing new has been recorded.
    virtual int read(char** data) = 0;
    virtual int locateTime(unsigned long time) = 0;
    virtual int locateNextIFrame() = 0;
    virtual int locatePreIFrame(unsigned long time) = 0;
    virtual int locatePreIFrame() = 0;
    virtual int close() = 0;
};

}  // namespace vexcore
