#include "pelorus/searcher/engine/FoundDeviceInfo.h"

namespace pelorus {

FoundDeviceInfo FoundDeviceInfo::of(const DeviceSummaryInfo& summary) {
    return FoundDeviceInfo()
        .setDeviceId(summary.getDeviceId())
        .setDeviceType(summary.getDeviceType())
        .setIp(summary.getDeviceIP())
        .setControlPort(summary.getDevicePort())
        .setVersion(Version().setHardwareVer(summary.getHardWareInfo()).setSoftwareVer(summary.getSoftWareInfo()))
        .setProductModel(summary.getProductModel());
}

}  // namespace pelorus
