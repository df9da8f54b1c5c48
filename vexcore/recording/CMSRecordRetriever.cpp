#include "vexcore/CMSRecordRetriever.h"

namespace vexcore {

void CMSRecordRetriever::setRecordDirList(const std::vector<RecordDirInfo>& directories) {
    RecordRetriever::setRecordDirList(directories);
}
int CMSRecordRetriever::open(const RecordInfo& camera) { return retriever_.open(camera, true); }
int CMSRecordRetriever::open(const RecordFileEx& file) { return retriever_.open(file.getRecordFileName()); }
int CMSRecordRetriever::read(char* buffer, int length) { return retriever_.read(buffer, length); }
int CMSRecordRetriever::locateTime(unsigned long time) { return retriever_.locateTime(time); }
int CMSRecordRetriever::locateNextIFrame() { return retriever_.locateNextIFrame(); }
int CMSRecordRetriever::locatePreIFrame() { return retriever_.locatePreIFrame(); }
bool CMSRecordRetriever::close() { return retriever_.close(); }

}  // namespace vexcore
