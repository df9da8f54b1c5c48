#include "vexcore/configure/RemoteXmlFile.h"

#include <algorithm>
#include <string_view>

#include "vexcore/Results.h"

namespace vexcore {
namespace {

/// A file in which nothing would be lost: it has no root, at most the declaration that stands before one.
bool isEmpty(std::string_view text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF", blank(" \t\r\n\0", 5);
    if (text.starts_with(mark)) text.remove_prefix(mark.size());
    text.remove_prefix(std::min(text.find_first_not_of(blank), text.size()));
    const std::size_t end = text.starts_with("<?xml ") ? text.find("?>") : text.npos;
    if (end != text.npos) text.remove_prefix(end + 2);
    return text.find_first_not_of(blank) == text.npos;
}

}  // namespace

int RemoteXmlFile::open(const char* name, OpenMode mode) {
    if (!name) return Result::NullPointer;
    if (const int result = file_.open(name)) return result;
    tree_ = {};
    mode_ = mode;
    if (mode == toReplace) return 0;
    std::string text;
    int result = file_.read(text);
    if (result == 0 && !isEmpty(text) && !quenor::xmlStringToNode(text, tree_)) result = Result::DeviceFailed;
    if (result != 0) {
        mode_ = toRead;
        file_.close();
    }
    return result;
}

int RemoteXmlFile::close() {
    if (mode_ != toRead && !tree_.isNull()) {
        std::string text;
        if (!quenor::xmlNodeToString(tree_, text)) return Result::NoRoom;
        if (const int result = file_.write(text)) return result;
    }
    mode_ = toRead;
    file_.close();
    return 0;
}

bool RemoteXmlFile::getConfigNode(quenor::SafePointer<quenor::DomainXmlNode>& node) const {
    if (tree_.isNull()) return false;
    node = tree_;
    return true;
}

}  // namespace vexcore
