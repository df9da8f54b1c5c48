#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "vexcore/CameraInfo.h"
#include "vexcore/RecordDirInfo.h"
#include "vexcore/RecordDirSpaceInfo.h"
#include "vexcore/RecordFileEx.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordQueryCondition.h"
#include "vexcore/RecordQueryResult.h"
#include "vexcore/RecordSummaryInfo.h"

namespace vexcore {

/// Something that plays a recording as a transport stream. Results are 0, a number of bytes or an error code.
class VEXCORE_API IRecordRetriever {
public:
    virtual ~IRecordRetriever() = default;
    virtual int open(const RecordInfo& info, bool flag) = 0;
    virtual int read(char* buffer, int length) = 0;
    virtual int locateTime(unsigned long time) = 0;
    virtual int locateNextIFrame() = 0;
    virtual int locatePreIFrame(unsigned long time) = 0;
    virtual int locatePreIFrame() = 0;
    virtual bool close() = 0;
    virtual int open(const char* fileName) = 0;
};

/// Plays, finds and keeps what this computer has recorded, from some four seconds after it happened. An object is one
/// playback, for one thread at a time; the rest may be called from anywhere once the directories are set. Times are
/// seconds since 1970 on the recorder's clock on the wall; an end of 0 is none. Searches, locks and deletions take an
/// empty device id, an empty address and camera 0 for any, all others an empty address only. Recordings are filed under
/// numeric addresses: a host's name with a device id finds those of all that the device had.
class VEXCORE_API RecordRetriever : public IRecordRetriever {
public:
    RecordRetriever();
    ~RecordRetriever() override;

    /// Plays a camera from one time to another, as one stream in whose time long gaps take none. The flag makes no
    /// difference.
    int open(const RecordInfo& info, bool flag) override;
    /// Plays one file from a server that has no index, from its begin to its end.
    int open(const char* fileName) override;
    /// Whole packets where the buffer has room for one. 0 at the end; -9 (NotReady) while somebody records the camera
    /// and nothing new is there yet. When another program did, that lasts half a minute longer. A server can't tell, so
    /// that 0 comes there at once. Any other code: something that was recorded here can't be read. Of a camera, the
    /// next call goes on behind it, but for -740 (RecordDirectoriesChanged), when its disk has gone from the list.
    int read(char* buffer, int length) override;
    // read() goes on from the key picture that these find.

    /// The last one until that time.
    int locateTime(unsigned long time) override;
    int locateNextIFrame() override;
    /// The last one before that time.
    int locatePreIFrame(unsigned long time) override;
    /// The one before the last that was located or read: with a read() after each, it plays backwards. -752
    /// (RecordBeforeBegin) at the begin.
    int locatePreIFrame() override;
    bool close() override;
    /// Of a file that was opened by its name, otherwise -1.
    int getFileLength();

    /// Where recordings lie. An empty list changes nothing.
    static void setRecordDirList(const std::vector<RecordDirInfo>& directories);

    // Each search that finds nothing gives 0 only where there is nothing, not where a disk is missing or can't be read.
    // One that finds something gives 0 there, too, and may lack what lies on that disk: lockRecord says so.

    /// Adds an item for each camera, without times when nothing fits.
    static int query(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results);
    /// As query(), with gaps of an hour at most, so that the answer is never in whole days.
    static int queryEx(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results);
    /// Only what lies on servers, which have no index. The list is emptied first.
    static int queryWithoutIndex(const RecordQueryCondition& condition, std::vector<RecordQueryResult>& results);
    /// The files there that begin in some time, whose names open() takes. They are added.
    static int queryWithoutIndex(const RecordQueryCondition& condition, std::vector<RecordFileEx>& files);
    /// Days as "2024-01-31".
    static int queryRecordDays(const RecordInfo& record, std::set<std::string>& days);
    static int queryRecordDays(const std::vector<RecordInfo>& records, std::set<std::string>& days);
    /// The cameras that were recorded on a day, "20240131".
    static int getCameraList(const std::string& date, std::vector<CameraInfo>& cameras);
    static int getRecordSummaryInfo(RecordSummaryInfo& summary);
    static int getLastRecordTime(const RecordInfo& record, int* time);
    static int getHistoryDeviceList(std::vector<RecordInfo>& devices);
    static void getRecordDirSpaceInfoList(std::vector<RecordDirSpaceInfo>& spaces);

    // All four wait up to 5 seconds for a recording that this program has just ended. What lies on an FTP server can be
    // neither locked nor deleted, and what lies on a disk that is missing can't either: they do the rest, and then say
    // so, also where a server doesn't answer and nobody knows.

    /// What is locked is never deleted to make room, with the whole files that it lies in: a disk that holds nothing
    /// else records nothing more. `query` tells it. Of a time that isn't over yet, only what is there by now is locked:
    /// lock again some four seconds after its end. -728 (RecordNoData) when nothing was recorded then.
    static int lockRecord(const RecordInfo& record);
    static int unlockRecord(const RecordInfo& record);
    // What is still recorded or played, by any program, stays, and both say so; locked recordings go. Nothing brings
    // back what went: the files in a disk's "recycleBin" are empty.

    /// Deletes the files that lie between the two times. False when one of them stays. Only on disks with the attribute
    /// 1: what a backup disk holds stays, is found, and may still come home. Without an end it deletes nothing and
    /// gives false.
    static bool deleteRecord(const RecordInfo& record);
    /// Deletes all recordings of a device. -739 when those of a camera stay, of which one is in use. The others aren't
    /// found any more, and their files are emptied within an hour, if somebody records there.
    static int clearDeviceRecord(const std::string& deviceId);

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
