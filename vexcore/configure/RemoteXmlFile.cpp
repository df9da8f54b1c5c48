#include "vexcore/configure/RemoteXmlFile.h"

#include "vexcore/Results.h"

namespace vexcore {

int RemoteXmlFile::open(const char* name, OpenMode mode) {
    if (!name) return Result::NullPointer;
    if (const int result = file_.open(name)) return result;
    tree_ = {};
    mode_ = mode;
    if (mode == toReplace) return 0;
    std::string text;
    int result = file_.read(text);
    const bool isEmpty = text.find_first_not_of(std::string_view(" \t\r\n\0", 5)) == std::string::npos;
    if (result == 0 && !isEmpty && !quenor::xmlStringToNode(text, tree_)) result = Result::DeviceFailed;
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
