#include <algorithm>

#include "vexcore/DDNSParam.h"
#include "vexcore/DDNSParamV2.h"
#include "vexcore/DevicePort.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/IPFilterParam.h"
#include "vexcore/NTPParam.h"
#include "vexcore/NTPParamV2.h"
#include "vexcore/PPPoEParam.h"
#include "vexcore/UpdateParam.h"

namespace vexcore {

void DevicePort::reset() { *this = DevicePort(); }
void HostNetwork::reset() { *this = HostNetwork(); }
void PPPoEParam::reset() { *this = PPPoEParam(); }
void DDNSParam::reset() { *this = DDNSParam(); }
void DDNSParamV2::reset() { *this = DDNSParamV2(); }
void UpdateParam::reset() { *this = UpdateParam(); }

void NTPParam::reset() {
    *this = NTPParam();
    setNTPRunTime(0);
}

void NTPParamV2::reset() {
    *this = NTPParamV2();
    setNTPPort(0);
    setNTPRunTime(0);
}

bool IPFilterParam::operator==(const IPFilterParam& other) const {
    return getEnableFlag() == other.getEnableFlag() && getFilterType() == other.getFilterType() &&
           std::ranges::is_permutation(getIPAddrList(), other.getIPAddrList());
}

}  // namespace vexcore
