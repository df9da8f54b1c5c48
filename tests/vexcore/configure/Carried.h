/*
 * Converts between the value that an operation takes or fills and the record that is written into
 * a message body or read from one. Code that handles bodies names only Carried of its value type;
 * the compiler then picks the general template, which passes the value through, or a
 * specialisation with its own Record. wrap() leads towards the body and unwrap() back from it.
 */
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "vexcore/InetAddr.h"
#include "vexcore/ROIInfoParam.h"
#include "vexcore/SnapshotFile.h"
#include "vexcore/StreamlInfo.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/messages/ROISetting.h"
#include "vexcore/messages/RegisterAlarmServerParam.h"
#include "vexcore/messages/SnapshotFileList.h"
#include "vexcore/messages/StringParam.h"
#include "vexcore/messages/VideoEncodeQualitySetting.h"

namespace vexcore {

/// The record that travels for what an operation takes or fills. Mostly that is the same.
template <class Value>
struct Carried {
    using Record = Value;
    // Gives back the argument itself without a copy, so the result is valid only as long as the
    // value passed in.
    static const Record& wrap(const Value& value) { return value; }
    static const Value& unwrap(const Record& record) { return record; }
};

template <>
struct Carried<std::vector<VideoEncodeQuality>> {
    using Record = VideoEncodeQualitySetting;
    static Record wrap(const std::vector<VideoEncodeQuality>& values) {
        Record record;
        record.setVideoEncodeQualityList(values);
        return record;
    }
    static std::vector<VideoEncodeQuality> unwrap(const Record& record) { return record.getVideoEncodeQualityList(); }
};

template <>
struct Carried<std::vector<ROIInfoParam>> {
    using Record = ROISetting;
    static Record wrap(const std::vector<ROIInfoParam>& values) {
        StreamlInfo stream;
        // The list travels together with a camera and a stream, which the vector can't tell; both
        // are 1 here, and unwrap() drops them again.
        stream.setCameraId(1);
        stream.setStreamId(1);
        Record record;
        record.setStreamlInfo(stream);
        record.setROIInfoParamList(values);
        return record;
    }
    static std::vector<ROIInfoParam> unwrap(const Record& record) { return record.getROIInfoParamList(); }
};

template <>
struct Carried<std::vector<SnapshotFile>> {
    using Record = SnapshotFileList;
    static Record wrap(const std::vector<SnapshotFile>& values) {
        Record record;
        record.setFiles(values);
        return record;
    }
    static std::vector<SnapshotFile> unwrap(const Record& record) { return *record.getFiles(); }
};

template <>
struct Carried<InetAddr> {
    using Record = RegisterAlarmServerParam;
    static Record wrap(const InetAddr& address) {
        Record record;
        record.setServerIP(address.getIP());
        record.setServerPort(address.getPORT());
        record.setIPProtoVer(address.getIPProtoVer());
        return record;
    }
    // Takes back address and port; the protocol version that wrap() wrote is not read from the
    // record.
    static InetAddr unwrap(const Record& record) {
        InetAddr address;
        address.setIP(record.getServerIP());
        address.setPORT(record.getServerPort());
        return address;
    }
};

template <>
struct Carried<std::vector<TimeStruct>> {
    using Record = std::vector<StringParam>;
    static Record wrap(const std::vector<TimeStruct>& days) {
        // Sized at once, so that text i belongs to day i; no days give an empty record.
        Record texts(days.size());
        for (std::size_t i = 0; i < days.size(); ++i) {
            // Three ints of at most 11 characters, two dashes and the final null need 36 bytes, so
            // 40 are enough for whatever int is given. The 9th of February 2024 becomes
            // 2024-02-09.
            char text[40];
            std::snprintf(text, sizeof text, "%04d-%02d-%02d", days[i].getYear(), days[i].getMonth(), days[i].getDay());
            texts[i].setString(text);
        }
        return texts;
    }
    static std::vector<TimeStruct> unwrap(const Record&) { return {}; }  // no operation takes them
};

}  // namespace vexcore
