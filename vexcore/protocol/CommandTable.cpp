#include "vexcore/protocol/CommandTable.h"

#include <algorithm>
#include <span>

namespace vexcore {
namespace {

// In the order of their numbers.

constexpr CommandRow configureRows[] = {
    {.number = 1, .name = "VideoEncodeQualityList", .isBinary = true},
    {.number = 9, .name = "RS485Device", .isBinary = true},
    {.number = 12, .name = "HostNetwork", .isBinary = true},
    {.number = 14, .name = "NTPParam", .isBinary = true},
    {.number = 15, .name = "PPPoEParam", .isBinary = true},
    {.number = 16, .name = "DDNSParam", .isBinary = true},
    {.number = 41, .name = "FTPParam", .isBinary = true},
    {.number = 46, .name = "BroadcastParam", .isBinary = true},
    {.number = 47, .name = "DevicePort", .isBinary = true},
    {.number = 48, .name = "SMTPParam", .isBinary = true},
    {.number = 66, .name = "HostNetworkList", .hasXmlHead = true},
    {.number = 80, .name = "WebServerPort"},
    {.number = 93, .name = "SMTPParamEx"},
    {.number = 94, .name = "BonjourServiceParam"},
    {.number = 95, .name = "UpnpServiceParam"},
    {.number = 96, .name = "WifiParam"},
    {.number = 97, .name = "WifiHotspotParam"},
    {.number = 98, .name = "WifiStateParam"},
    {.number = 99, .name = "WifiAbilityParam"},
    {.number = 100, .name = "WifiNetworkParam"},
    {.number = 101, .name = "3GPolicyParam"},
    {.number = 102, .name = "3GStateParam"},
    {.number = 103, .name = "3GAbilityParam"},
    {.number = 104, .name = "DDNSProviderList"},
    {.number = 108, .name = "MulticastParam"},
    {.number = 112, .name = "3GNetworkParam"},
    {.number = 113, .name = "NetworkParamList"},
    {.number = 114, .name = "IPFilterParam"},
    {.number = 115, .name = "MTUParam"},
    {.number = 118, .name = "DeviceSecurityParam"},
    {.number = 123, .name = "NTPParamV2"},
    {.number = 124, .name = "DDNSParamV2", .isBinary = true},
    {.number = 417, .name = "DDNSTest", .isBinary = true},
};

constexpr CommandRow commandRows[] = {
    {.number = 2, .name = "LogIn", .isBinary = true},
    {.number = 3, .name = "LogOut", .isBinary = true},
    {.number = 12, .name = "AddressRequest", .isBinary = true},
    {.number = 13, .name = "AddressResponse", .isBinary = true},
    {.number = 17, .name = "KeepAlive", .isBinary = true},
    {.number = 18, .name = "DataChannelRequest"},
    {.number = 19, .name = "DataChannelResponse"},
    {.number = 201, .name = "BinaryVideoStreamRequest", .isBinary = true},
    {.number = 202, .name = "BinaryVideoStreamResponse", .isBinary = true},
    {.number = 203, .name = "BinaryVideoStreamClose", .isBinary = true},
    {.number = 221, .name = "VideoStreamRequest"},
    {.number = 222, .name = "VideoStreamResponse"},
    {.number = 223, .name = "VideoStreamClose"},
    {.number = 224, .name = "VideoStreamCtrl"},
    {.number = 240, .name = "ChangeAVStream"},
    {.number = 241, .name = "MakeKeyFrame"},
    {.number = 274, .name = "DecoderRequest"},
    {.number = 275, .name = "DecoderClose"},
    {.number = 276, .name = "DecoderResponse"},
    {.number = 301, .name = "BinaryAudioStreamRequest", .isBinary = true},
    {.number = 302, .name = "BinaryAudioStreamResponse", .isBinary = true},
    {.number = 303, .name = "BinaryAudioStreamClose", .isBinary = true},
    {.number = 321, .name = "AudioStreamRequest"},
    {.number = 322, .name = "AudioStreamClose"},
    {.number = 330, .name = "MicrophoneRequest"},
    {.number = 331, .name = "MicrophoneResponse"},
    {.number = 332, .name = "MicrophoneClose"},
    {.number = 333, .name = "InterPhoneRequest"},
    {.number = 334, .name = "InterPhoneResponse"},
    {.number = 335, .name = "InterPhoneClose"},
    {.number = 375, .name = "IntelligenceAnalyseStreamRequest"},
    {.number = 413, .name = "SMTPTest"},
    {.number = 414, .name = "SMTPTestResult"},
    {.number = 418, .name = "DDNSTestResult"},
    {.number = 604, .name = "RS485Open", .isBinary = true},
    {.number = 605, .name = "RS485Close", .isBinary = true},
    {.number = 606, .name = "RS485Write", .isBinary = true},
    {.number = 615, .name = "RS485ChannelRequest"},
    {.number = 616, .name = "RS485ChannelResponse"},
    {.number = 617, .name = "RS485ChannelClose"},
    {.number = 618, .name = "RS485Data"},
    {.number = 651, .name = "FileOpen", .isBinary = true},
    {.number = 652, .name = "FileClose"},
    {.number = 653, .name = "FileRead", .isBinary = true},
    {.number = 655, .name = "FileData", .isBinary = true},
    {.number = 656, .name = "FileSeek", .isBinary = true},
    {.number = 658, .name = "FileLengthRequest"},
    {.number = 659, .name = "FileLengthResponse", .isBinary = true},
    {.number = 660, .name = "FileLocateTime", .isBinary = true},
    {.number = 665, .name = "FileTellRequest"},
    {.number = 666, .name = "FileTellResponse", .isBinary = true},
    {.number = 667, .name = "FileReadStream", .isBinary = true},
    {.number = 719, .name = "RecordFileOpen"},
    {.number = 724, .name = "LocateNextIFrame"},
    {.number = 725, .name = "LocatePreIFrame", .isBinary = true},
    {.number = 901, .name = "RemoteSnapshotParam"},
    {.number = 902, .name = "RemoteSnapshotParam"},
};

constexpr CommandRow unknown{.number = 0, .name = ""};

const CommandRow& rowOf(std::span<const CommandRow> rows, int number) {
    const auto found = std::ranges::lower_bound(rows, number, {}, &CommandRow::number);
    return found != rows.end() && found->number == number ? *found : unknown;
}

static_assert(std::ranges::is_sorted(configureRows, {}, &CommandRow::number));
static_assert(std::ranges::is_sorted(commandRows, {}, &CommandRow::number));

}  // namespace

const CommandRow& configureRow(int subCommandId) { return rowOf(configureRows, subCommandId); }
const CommandRow& commandRow(int commandId) { return rowOf(commandRows, commandId); }

}  // namespace vexcore
