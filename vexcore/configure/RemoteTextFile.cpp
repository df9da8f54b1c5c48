#include "vexcore/RemoteTextFile.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr std::size_t longest = 1u << 20;

}  // namespace

int RemoteTextFile::open(const std::string& name) {
    const int result = RemoteObject::open();
    if (result == 0) name_ = name;
    return result;
}

int RemoteTextFile::read(std::string& text) {
    if (name_.size() > longest) return Result::DamagedCommandBody;
    std::string answer, read;
    const int result = device().askBytes(668, quenor::ByteWriter().writeCounted(name_).bytes(), 669, answer);
    if (result != 0) return result;
    if (!quenor::ByteReader(answer).readCounted(read) || read.size() > longest) return Result::DamagedCommandBody;
    text = std::move(read);
    return 0;
}

int RemoteTextFile::write(const std::string& text) {
    if (name_.size() > longest || text.size() > longest) return Result::DamagedCommandBody;
    return device().sendBytes(670, quenor::ByteWriter().writeCounted(name_).writeCounted(text).bytes());
}

}  // namespace vexcore
