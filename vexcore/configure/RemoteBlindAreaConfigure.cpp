#include "vexcore/RemoteBlindAreaConfigure.h"
#include "vexcore/BlindAreaParam.h"
#include "vexcore/BlindAreaParamV2.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

// What is done to areas that have ids. Here 2 is no question.
constexpr Operator addArea{1}, deleteArea{2}, deleteAllAreas{3}, modifyArea{4}, getAllAreas{5}, getArea{6}, gotoArea{7};

using Areas = std::vector<BlindAreaParamV2>;

Areas withId(int id) {
    Areas areas(1);
    areas.front().setAreaId(id);
    return areas;
}

}  // namespace

// clang-format off

int RemoteBlindAreaConfigure::setBlindAreaParam(int camera, const BlindAreaParam& in) { return device().setOne(68, {.cameraId = camera}, in); }
int RemoteBlindAreaConfigure::getBlindAreaParam(int camera, BlindAreaParam& out) { return device().getOne(68, {.cameraId = camera}, out); }
int RemoteBlindAreaConfigure::setAllBlindAreaParam(const std::vector<BlindAreaParam>& in) { return device().set(68, {.cameraId = -1}, in); }
int RemoteBlindAreaConfigure::getAllBlindAreaParam(std::vector<BlindAreaParam>& out) { return device().get(68, {.cameraId = -1}, out); }
int RemoteBlindAreaConfigure::addBlindAreaParamV2(int camera, const BlindAreaParamV2& in) { return device().setOne(160, {.cameraId = camera}, in, addArea); }
int RemoteBlindAreaConfigure::modifyBlindAreaParamV2(int camera, const BlindAreaParamV2& in) { return device().setOne(160, {.cameraId = camera}, in, modifyArea); }
int RemoteBlindAreaConfigure::deleteBlindAreaParamV2(int camera, const BlindAreaParamV2& in) { return device().setOne(160, {.cameraId = camera}, in, deleteArea); }

// clang-format on

int RemoteBlindAreaConfigure::deleteAllBlindAreaParamV2(int camera) {
    return device().set(160, {.cameraId = camera}, Areas(), deleteAllAreas);
}
int RemoteBlindAreaConfigure::getBlindAreaParamV2(int camera, int areaId, BlindAreaParamV2& area) {
    Areas found;
    const int result = device().select(160, {.cameraId = camera}, withId(areaId), found, getArea);
    if (result != 0) return result;
    // Some devices tell all of them, and maybe there is only another one.
    constexpr int untold = -1;
    std::erase_if(found, [=](const BlindAreaParamV2& other) {
        return other.getAreaId() != areaId && other.getAreaId() != untold;
    });
    return takeOnly(std::move(found), area);
}
int RemoteBlindAreaConfigure::getAllBlindAreaParamV2(int camera, std::vector<BlindAreaParamV2>& areas) {
    return device().select(160, {.cameraId = camera}, Areas(), areas, getAllAreas);
}
int RemoteBlindAreaConfigure::gotoBlindAreaParamV2(int camera, int areaId) {
    return device().set(160, {.cameraId = camera}, withId(areaId), gotoArea);
}

}  // namespace vexcore
