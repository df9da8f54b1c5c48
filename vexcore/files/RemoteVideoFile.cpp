#include "vexcore/RemoteVideoFile.h"

#include "vexcore/Results.h"
#include "vexcore/files/FileConnector.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/TransferProtocol.h"

namespace vexcore {

struct RemoteVideoFile::State {
    DeviceInfoEx device;
    TransferProtocol protocol = TransferProtocol::tcp;
    Opened<FileConnector> file;

    template <class Enter>
    int open(Enter enter) {
        if (protocol != TransferProtocol::tcp) return Result::UnknownProtocol;
        file.close();
        return file.open([this] { return std::make_shared<FileConnector>(device); }, enter);
    }
    template <class Use>
    int with(Use use) const {
        const auto present = file.get();
        return present ? use(*present) : Result::NotOpen;
    }
    int open(const char* name, FileConnector::Source source) {
        return open([=](FileConnector& fresh) { return fresh.open(name, source); });
    }
};

RemoteVideoFile::RemoteVideoFile() : state_(std::make_unique<State>()) {}
RemoteVideoFile::RemoteVideoFile(const DeviceInfo& device) : RemoteVideoFile() { state_->device = device; }
RemoteVideoFile::RemoteVideoFile(const DeviceInfoEx& device) : RemoteVideoFile() { state_->device = device; }
RemoteVideoFile::~RemoteVideoFile() { close(); }

void RemoteVideoFile::setDeviceInfo(const DeviceInfo& device) { state_->device = device; }
void RemoteVideoFile::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteVideoFile::setTransferProtocol(int protocol) { state_->protocol = toTransferProtocol(protocol); }

int RemoteVideoFile::open(const char* fileName) { return state_->open(fileName, FileConnector::Source::device); }
int RemoteVideoFile::openFtpFile(const char* fileName) {
    return state_->open(fileName, FileConnector::Source::ftpStore);
}
int RemoteVideoFile::open(const RecordInfo& record, bool flag) {
    return state_->open([&](FileConnector& fresh) { return fresh.openByRecord(record, flag); });
}
int RemoteVideoFile::close() {
    state_->file.close();
    return 0;
}

int RemoteVideoFile::read(char* buffer, unsigned size) {
    return state_->with([=](FileConnector& file) { return file.read(buffer, size); });
}
int RemoteVideoFile::readEx(char* buffer, unsigned size) {
    return state_->with([=](FileConnector& file) { return file.readEx(buffer, size); });
}
int RemoteVideoFile::seek(std::int64_t offset, unsigned char origin) {
    return state_->with([=](FileConnector& file) { return file.seek(offset, origin); });
}
int RemoteVideoFile::ftell(std::int64_t& position) {
    return state_->with([&](FileConnector& file) { return file.ftell(position); });
}
int RemoteVideoFile::getLength(std::int64_t& length) const {
    return state_->with([&](FileConnector& file) { return file.getLength(length); });
}

int RemoteVideoFile::locateTime(unsigned long seconds) {
    return state_->with([=](FileConnector& file) { return file.locateTime(static_cast<std::uint32_t>(seconds)); });
}
int RemoteVideoFile::locateNextIFrame() {
    return state_->with([](FileConnector& file) { return file.locateNextIFrame(); });
}
int RemoteVideoFile::locatePreIFrame() { return locatePreIFrame(0); }
int RemoteVideoFile::locatePreIFrame(unsigned long seconds) {
    return state_->with([=](FileConnector& file) { return file.locatePreIFrame(static_cast<std::uint32_t>(seconds)); });
}

bool RemoteVideoFile::getFileEndFlag() const { return false; }

}  // namespace vexcore
