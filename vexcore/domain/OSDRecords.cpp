#include <tuple>

#include "base/text/Encoding.h"
#include "base/text/Numbers.h"
#include "dictionary/engine/BinaryForm.h"
#include "dictionary/engine/XmlForm.h"
#include "vexcore/VideoOSDFont.h"
#include "vexcore/VideoOSDInfo.h"
#include "vexcore/VideoOSDInfoEx.h"
#include "vexcore/domain/FindRecord.h"

namespace vexcore {
namespace {

/// In UTF-8 a text can become too long. It then ends at the last whole letter that has room.
std::string withinLimit(std::string text) {
    constexpr std::size_t longest = 256;
    if (text.size() <= longest) return text;
    std::size_t end = longest;
    while ((text[end] & 0xC0) == 0x80) --end;  // inside a letter
    return text.substr(0, end);
}

template <class Info>
std::vector<Info> inUtf8(std::vector<Info> list) {
    for (Info& info : list) info.setInfo(withinLimit(quenor::gb2312ToUtf8(info.getInfo())).c_str());
    return list;
}

}  // namespace

bool VideoOSDInfo::setOSDInfoList(const std::vector<OSDInfo>& list) {
    OSDInfoList_ = inUtf8(list);
    return true;
}

bool VideoOSDInfo::writeBody(quenor::ByteWriter& out) const {
    out.write(CameraId_).write(ImageFormatId_);
    return quenor::writeBinary(inUtf8(OSDInfoList_), out);  // the list can have been filled in place
}

bool VideoOSDInfo::readBody(quenor::ByteReader& in) {
    std::vector<OSDInfo> list;
    return in.read(CameraId_) && in.read(ImageFormatId_) && quenor::readBinary(in, list) && setOSDInfoList(list);
}

bool VideoOSDInfoEx::setOSDInfoList(const std::vector<OSDInfoEx>& list) {
    OSDInfoList_ = inUtf8(list);
    return true;
}

bool VideoOSDInfoEx::findOSDInfo(int type, OSDInfoEx& info) const {
    return findRecord(OSDInfoList_, type, &OSDInfoEx::getOSDType, info);
}

void VideoOSDInfoEx::toXml(quenor::XmlWriter& out) const {
    out.attribute("CameraId", std::to_string(CameraId_));
    out.open("OSDInfoList");
    quenor::writeXmlList(&OSDInfoList_, quenor::listAccess<OSDInfoEx>, OSDInfoEx::form, out);
    out.close();
}

bool VideoOSDInfoEx::fromXml(quenor::XmlElement element) {
    if (const quenor::XmlAttribute camera = element.attribute("CameraId"))
        CameraId_ = quenor::leadingInt(camera.value());
    const quenor::XmlElement items = element.child("OSDInfoList");
    std::vector<OSDInfoEx> list;
    if (items && !quenor::readXmlList(items, quenor::listAccess<OSDInfoEx>, OSDInfoEx::form, &list)) return false;
    return setOSDInfoList(list);
}

void VideoOSDFont::setFontColorRGB(int red, int green, int blue, int alpha, int red1, int green1, int blue1,
                                   int alpha1) {
    std::tie(Red_, Green_, Blue_, Alpha_, Red1_, Green1_, Blue1_, Alpha1_) =
        std::tie(red, green, blue, alpha, red1, green1, blue1, alpha1);
}

void VideoOSDFont::getFontColorRGB(int& red, int& green, int& blue, int& alpha, int& red1, int& green1, int& blue1,
                                   int& alpha1) const {
    std::tie(red, green, blue, alpha, red1, green1, blue1, alpha1) =
        std::tie(Red_, Green_, Blue_, Alpha_, Red1_, Green1_, Blue1_, Alpha1_);
}

}  // namespace vexcore
