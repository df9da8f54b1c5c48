#pragma once

namespace vexcore {

/// What can go wrong with recordings, by the numbers that applications know.
enum RecordCode {
    RecordOpenFailed = -702,
    RecordWriteFailed = -703,
    RecordIndexWriteFailed = -704,
    RecordIndexOpenFailed = -705,
    RecordFileFull = -707,
    RecordNoRoot = -708,
    RecordNoDirectory = -713,
    RecordQueryFailed = -720,
    RecordNotOpen = -721,
    RecordSeekFailed = -725,
    RecordReadEnd = -726,
    RecordNoData = -728,
    RecordInvalidDevice = -734,
    RecordNoDeviceList = -735,
    RecordNoDayList = -736,
    RecordTimeWentBack = -737,
    RecordIoError = -739,
    RecordDirectoriesChanged = -740,
    RecordDiskUnknown = -741,
    RecordInvalidFileName = -747,
    RecordNoPolicy = -751,
    RecordBeforeBegin = -752,
    RecordInvalidDate = -753,
    RecordNoGroup = -755,
    RecordNoRoom = -756,
    RecordNameTaken = -757,
    RecordNoFreeFile = -759,
    RecordFrameDropped = -762,
    RecordLockFailed = -764,
    RecordUnlockFailed = -765,
    RecordNotReady = -766,
    RecordIndexCreateFailed = -767,
    RecordNoUsableDirectory = -768,
    RecordNameFailed = -769,
};

}  // namespace vexcore
