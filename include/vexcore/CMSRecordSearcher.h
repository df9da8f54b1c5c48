#pragma once

#include <vector>

#include "platform/Export.h"
#include "vexcore/RecordRetriever.h"

namespace vexcore {

/// Finds what was recorded, and what is being recorded, from some four seconds after it happened.
class VEXCORE_API CMSRecordSearcher {
public:
    CMSRecordSearcher() = default;
    CMSRecordSearcher(const CMSRecordSearcher&) = delete;
    CMSRecordSearcher& operator=(const CMSRecordSearcher&) = delete;

    /// Where recordings lie, for all retrievers and searchers. An empty list changes nothing.
    void setRecordDirInfoList(const std::vector<RecordDirInfo>& directories);
    /// Adds an item for each camera, without times when nothing fits. Gives what RecordRetriever::query() does, also
    /// where a disk is missing or can't be read.
    int query(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results);
};

}  // namespace vexcore
