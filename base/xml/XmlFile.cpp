#include "base/xml/XmlFile.h"

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "platform/File.h"

namespace quenor {
namespace {

/// Of any system: CR LF, or CR alone.
std::string withLineFeeds(const std::string& text) {
    std::string folded;
    folded.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\r') {
            folded += text[i];
        } else if (i + 1 == text.size() || text[i + 1] != '\n') {
            folded += '\n';
        }
    }
    return folded;
}

}  // namespace

bool loadXmlFile(const std::string& path, XmlDocument& document) {
    document = {};
    File file;
    if (!file.open(path, File::Read)) {
        DebugPrinter::print(3, "TiXmlFOpen(%s) is NULL\n", path.c_str());
        return false;
    }
    const std::int64_t length = file.length();
    if (length < 0 || std::size_t(length) > Settings::instance().xmlBytes) return false;
    std::string text(std::size_t(length), '\0');
    return file.read(text.data(), text.size(), 0) == length && document.parse(withLineFeeds(text));
}

bool saveXmlFile(const std::string& path, const XmlDocument& document, bool withMark) {
    if (!document.root()) return false;
    const std::string text = (withMark ? "\xEF\xBB\xBF" : "") + printXml(document.root());
    File file;
    return file.open(path, File::Write | File::Create | File::Empty) && file.write(text.data(), text.size(), 0) &&
           file.close();
}

}  // namespace quenor
