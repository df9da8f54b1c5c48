#pragma once

#include <vector>

#include "platform/Export.h"
#include "vexcore/RecordFileEx.h"
#include "vexcore/RecordRetriever.h"

namespace vexcore {

/// Plays a recording, also while it is being made. It is a RecordRetriever for applications that need no more. Times
/// are seconds on the recorder's clock on the wall, counted as if that were UTC; time(nullptr) is another hour.
class VEXCORE_API CMSRecordRetriever {
public:
    CMSRecordRetriever() = default;
    CMSRecordRetriever(const CMSRecordRetriever&) = delete;
    CMSRecordRetriever& operator=(const CMSRecordRetriever&) = delete;

    /// Where recordings lie, for all retrievers and searchers. An empty list changes nothing.
    static void setRecordDirList(const std::vector<RecordDirInfo>& directories);

    int open(const RecordInfo& camera);
    int open(const RecordFileEx& file);
    int read(char* buffer, int length);
    int locateTime(unsigned long time);
    int locateNextIFrame();
    int locatePreIFrame();
    bool close();

private:
    RecordRetriever retriever_;
};

}  // namespace vexcore
