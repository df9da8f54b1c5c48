#include "vexcore/pictures/SnapshotIndex.h"

#include <algorithm>
#include <numeric>

namespace vexcore {
namespace {

constexpr std::uint8_t Present = 0xF0, Deleted = 0xF1, TypeBits = 0xE0;
constexpr char HeadBegin = 0, Fill = '\xFF';
constexpr std::size_t HeadLength = 19;  // from the comma on
constexpr std::int64_t LargestIndex = 256 << 20;
constexpr std::int64_t LatestTime = UINT32_MAX;

bool load(DiskFile& file, std::vector<std::uint8_t>& bytes) {
    const std::int64_t length = file.length();
    if (length < 0 || length > LargestIndex) return false;
    bytes.resize(length);
    const std::int64_t count = file.read(bytes.data(), bytes.size(), 0);
    bytes.resize(std::max<std::int64_t>(count, 0));
    return count >= 0;
}

std::optional<SnapshotFileEntry> parseHead(Bytes frame) {
    const std::string payload = indexFramePayload(frame);
    if (payload.size() <= HeadLength || payload[payload.size() - HeadLength] != ',') return std::nullopt;
    SnapshotFileEntry file;
    file.fileName = payload.substr(0, payload.size() - HeadLength);
    const std::size_t time = payload.size() - HeadLength + 1;
    file.beginTime = static_cast<std::int64_t>(readNumber(bytesOf(payload.data(), payload.size()), time, 8));
    if (file.beginTime < 0 || file.beginTime > LatestTime || !isNamePart(file.fileName)) return std::nullopt;
    return file;
}

/// A process that was killed may have left the begin of a picture's entry, which the next one replaces.
std::size_t placeForMore(Bytes index, const std::vector<SnapshotFileEntry>& files) {
    const std::size_t end = endOfIndex(index), known = files.empty() ? 0 : files.back().end;
    return end < known + SnapshotIndexEntry::Size ? known : end;
}

}  // namespace

std::string SnapshotIndexEntry::encode() const {
    std::string bytes(1, static_cast<char>(isDeleted ? Deleted : Present));
    appendNumber(bytes, static_cast<std::uint32_t>(timeOffset), 4);
    appendNumber(bytes, TypeBits | (policyType & 15), 1);
    appendNumber(bytes, length, 3);
    return bytes;
}

std::optional<SnapshotIndexEntry> SnapshotIndexEntry::parse(Bytes bytes) {
    if (bytes.size() < Size || (bytes[0] != Present && bytes[0] != Deleted)) return std::nullopt;
    SnapshotIndexEntry entry;
    entry.timeOffset = static_cast<std::int32_t>(readNumber(bytes, 1, 4));
    entry.policyType = bytes[5] & 15;
    entry.length = static_cast<std::int32_t>(readNumber(bytes, 6, 3));
    entry.isDeleted = bytes[0] == Deleted;
    return entry;
}

std::int64_t SnapshotFileEntry::dataSize() const {
    return std::accumulate(pictures.begin(), pictures.end(), std::int64_t{0},
                           [](std::int64_t sum, const SnapshotIndexEntry& picture) { return sum + picture.length; });
}

std::vector<SnapshotFileEntry> parseSnapshotIndex(Bytes index) {
    std::vector<SnapshotFileEntry> files;
    for (std::size_t place = 0; place < index.size();) {
        const std::size_t length = index[place] == HeadBegin ? indexFrameLength(index.subspan(place)) : 0;
        auto file = length == 0 ? std::nullopt : parseHead(index.subspan(place, length));
        if (!file) {
            ++place;
            continue;
        }
        file->begin = place;
        file->itemsBegin = file->end = place + length;
        while (const auto picture = SnapshotIndexEntry::parse(index.subspan(file->end))) {
            file->pictures.push_back(*picture);
            file->end += SnapshotIndexEntry::Size;
        }
        place = file->end;
        files.push_back(std::move(*file));
    }
    if (!files.empty()) files.back().canGrow = placeForMore(index, files) == files.back().end;
    return files;
}

bool SnapshotIndex::read(std::vector<SnapshotFileEntry>& files) const {
    files.clear();
    const auto file = disk_->open(path_, FileUse::Read);
    if (file == nullptr) return disk_->presenceOf(path_) == Disk::Presence::No;
    std::vector<std::uint8_t> bytes;
    if (!load(*file, bytes)) return false;
    files = parseSnapshotIndex(bytes);
    return true;
}

bool SnapshotIndex::write(std::size_t place, const std::string& bytes) const {
    const auto file = disk_->open(path_, FileUse::Change);
    return file != nullptr && file->write(bytes.data(), bytes.size(), static_cast<std::int64_t>(place));
}

bool SnapshotIndex::addFile(const std::string& fileName, std::int64_t beginTime) const {
    if (disk_->presenceOf(path_) == Disk::Presence::No) disk_->open(path_, FileUse::Append);
    const auto file = disk_->open(path_, FileUse::Change);
    std::vector<std::uint8_t> bytes;
    if (file == nullptr || !load(*file, bytes)) return false;
    std::string head = fileName + ",";
    appendNumber(head, beginTime, 8);
    const std::string frame = encodeIndexFrame(head + std::string(10, '\0'));
    const std::size_t place = placeForMore(bytes, parseSnapshotIndex(bytes));
    return file->write(frame.data(), frame.size(), static_cast<std::int64_t>(place));
}

bool SnapshotIndex::addPicture(SnapshotFileEntry& file, const SnapshotIndexEntry& picture) const {
    const auto index = disk_->open(path_, FileUse::Change);
    const auto place = static_cast<std::int64_t>(file.end);
    char next = Fill;
    // While the disk hung, somebody else may have begun another file behind this one.
    if (index == nullptr || index->read(&next, 1, place) < 0 || next == HeadBegin) return false;
    const std::string bytes = picture.encode();
    if (!index->write(bytes.data(), bytes.size(), place)) return false;
    file.pictures.push_back(picture);
    file.end += SnapshotIndexEntry::Size;
    return true;
}

bool SnapshotIndex::markDeleted(const SnapshotFileEntry& file, std::size_t picture) const {
    return write(file.itemsBegin + picture * SnapshotIndexEntry::Size, std::string(1, static_cast<char>(Deleted)));
}

bool SnapshotIndex::erase(const std::string& fileName) const {
    std::vector<SnapshotFileEntry> files;
    if (!read(files)) return false;
    return std::all_of(files.begin(), files.end(), [&](const SnapshotFileEntry& file) {
        return file.fileName != fileName || write(file.begin, std::string(file.end - file.begin, '\xFF'));
    });
}

bool SnapshotIndex::sync() const {
    const auto file = disk_->open(path_, FileUse::Change);
    return file != nullptr && file->sync();
}

}  // namespace vexcore
