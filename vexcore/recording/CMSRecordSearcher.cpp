#include "vexcore/CMSRecordSearcher.h"

namespace vexcore {

void CMSRecordSearcher::setRecordDirInfoList(const std::vector<RecordDirInfo>& directories) {
    RecordRetriever::setRecordDirList(directories);
}
int CMSRecordSearcher::query(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results) {
    return RecordRetriever::query(condition, results);
}

}  // namespace vexcore
