#pragma once

#include <utility>
#include <vector>

namespace vexcore {

class AlarmInfoExQueryParam;
class AlarmInfoExRecordSet;
class RecordFileEx;
class RecordInfo;
class RecordQueryCondition;
class RecordQueryResult;
class SnapshotFile;
class SnapshotQueryCondition;
class StringParam;
class TimeStruct;

// These records have each time twice, as a count since 1970 (UTC) and as a calendar time. Applications and devices fill
// one or both, and read either: the missing one follows from the other. Of a picture, whose time counts milliseconds,
// the calendar decides.

void completeTimes(AlarmInfoExQueryParam& record);
void completeTimes(AlarmInfoExRecordSet& record);
void completeTimes(RecordFileEx& record);
void completeTimes(RecordInfo& record);
void completeTimes(RecordQueryCondition& record);
void completeTimes(RecordQueryResult& record);
void completeTimes(SnapshotFile& record);
void completeTimes(SnapshotQueryCondition& record);

template <class Record>
void completeTimes(std::vector<Record>& records) {
    for (Record& record : records) completeTimes(record);
}

template <class Record>
Record withTimes(Record record) {
    completeTimes(record);
    return record;
}

/// Adds the days that a device has named as "2024-05-17"; other texts are passed over.
void appendDays(const std::vector<StringParam>& texts, std::vector<TimeStruct>& days);

}  // namespace vexcore
