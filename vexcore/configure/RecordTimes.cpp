#include "vexcore/configure/RecordTimes.h"

#include <cstdint>
#include <cstdio>

#include "vexcore/AlarmInfoExQueryParam.h"
#include "vexcore/AlarmInfoExRecordSet.h"
#include "vexcore/RecordFileEx.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordQueryCondition.h"
#include "vexcore/RecordQueryResult.h"
#include "vexcore/SnapshotFile.h"
#include "vexcore/SnapshotQueryCondition.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/messages/StringParam.h"

namespace vexcore {
namespace {

void complete(std::uint32_t& seconds, TimeStruct& calendar) { syncTimeWithTimeStruct(seconds, calendar); }

void complete(std::int64_t& milliseconds, TimeStruct& calendar) {
    const int rest = static_cast<int>(milliseconds % 1000);
    const bool hasDate = calendar.getYear() != 0;
    auto seconds = hasDate ? 0 : static_cast<std::uint32_t>(milliseconds / 1000);
    syncTimeWithTimeStruct(seconds, calendar);
    calendar.setMilliseconds(rest);
    if (seconds != 0) milliseconds = std::int64_t{seconds} * 1000 + rest;
}

/// The accessors of one time in both forms.
template <class Record, class Count, class SetCount, class SetCalendar>
void complete(Record& record, Count (Record::*getCount)() const, SetCount setCount,
              const TimeStruct& (Record::*getCalendar)() const, SetCalendar setCalendar) {
    Count count = (record.*getCount)();
    TimeStruct calendar = (record.*getCalendar)();
    complete(count, calendar);
    (record.*setCount)(count);
    (record.*setCalendar)(calendar);
}

}  // namespace

#define VEXCORE_COMPLETE(Record, Count, Calendar) \
    complete(record, &Record::get##Count, &Record::set##Count, &Record::get##Calendar, &Record::set##Calendar)

void completeTimes(AlarmInfoExQueryParam& record) {
    VEXCORE_COMPLETE(AlarmInfoExQueryParam, AlarmBeginTime, StructAlarmBeginTime);
    VEXCORE_COMPLETE(AlarmInfoExQueryParam, AlarmEndTime, StructAlarmEndTime);
}
void completeTimes(AlarmInfoExRecordSet& record) {
    VEXCORE_COMPLETE(AlarmInfoExRecordSet, AlarmBeginTime, StructAlarmBeginTime);
    VEXCORE_COMPLETE(AlarmInfoExRecordSet, AlarmEndTime, StructAlarmEndTime);
}
void completeTimes(RecordFileEx& record) {
    VEXCORE_COMPLETE(RecordFileEx, RecordFileBeginTime, StructRecordFileBeginTime);
}
void completeTimes(RecordInfo& record) {
    VEXCORE_COMPLETE(RecordInfo, RecordBeginTime, StructRecordBeginTime);
    VEXCORE_COMPLETE(RecordInfo, RecordEndTime, StructRecordEndTime);
}
void completeTimes(RecordQueryCondition& record) {
    VEXCORE_COMPLETE(RecordQueryCondition, RecordBeginTime, StructRecordBeginTime);
    VEXCORE_COMPLETE(RecordQueryCondition, RecordEndTime, StructRecordEndTime);
}
void completeTimes(RecordQueryResult& record) {
    std::vector<RecordTimeSegment> segments = record.getRecordTimeSegment();
    for (RecordTimeSegment& segment : segments) {
        complete(segment, &RecordTimeSegment::getRecordBeginTime, &RecordTimeSegment::setRecordBeginTime,
                 &RecordTimeSegment::getStructRecordBeginTime, &RecordTimeSegment::setStructRecordBeginTime);
        complete(segment, &RecordTimeSegment::getRecordEndTime, &RecordTimeSegment::setRecordEndTime,
                 &RecordTimeSegment::getStructRecordEndTime, &RecordTimeSegment::setStructRecordEndTime);
    }
    record.setRecordTimeSegment(segments);
}
void completeTimes(SnapshotFile& record) { VEXCORE_COMPLETE(SnapshotFile, SnapshotFileTime, StructSnapshotFileTime); }
void completeTimes(SnapshotQueryCondition& record) {
    VEXCORE_COMPLETE(SnapshotQueryCondition, QueryBeginTime, StructQueryBeginTime);
    VEXCORE_COMPLETE(SnapshotQueryCondition, QueryEndTime, StructQueryEndTime);
}

#undef VEXCORE_COMPLETE

void appendDays(const std::vector<StringParam>& texts, std::vector<TimeStruct>& days) {
    for (const StringParam& text : texts) {
        unsigned year = 0, month = 0, day = 0;
        if (std::sscanf(text.getString().c_str(), "%4u-%2u-%2u", &year, &month, &day) != 3) continue;
        TimeStruct& time = days.emplace_back();
        time.setYear(static_cast<std::uint16_t>(year));
        time.setMonth(static_cast<std::uint16_t>(month));
        time.setDay(static_cast<std::uint16_t>(day));
    }
}

}  // namespace vexcore
