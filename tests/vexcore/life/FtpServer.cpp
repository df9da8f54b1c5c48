#include "tests/vexcore/life/FtpServer.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <map>
#include <optional>
#include <thread>
#include <utility>

#include "base/net/QNSocket.h"
#include "tests/vexcore/life/Ledger.h"

namespace life {

FtpServer* ftpServer;

namespace {

namespace fs = std::filesystem;
using quenor::Endpoint;
using quenor::IPVersion;
using quenor::QNSocket;
using quenor::SocketType;

constexpr int Number = 3;  // of its program
constexpr int FirstDataPort = 20'000, DataPorts = 10'000, DataPatience = 10'000;

int connections = 0, transfers = 0;

const Drive& drive() { return *ftpServer->drive; }

/// What is asked takes as long as the drive needs for it.
void work() {
    while (drive().trouble == Drive::Hangs) sleep(Second / 10);
    sleep(drive().trouble == Drive::Slow ? drive().delay : random(drive().pace + 1));
}

/// A client that has connected.
class Session {
public:
    explicit Session(QNSocket& control) : control_(control) {}

    void serve() {
        work();
        if (connections > ftpServer->mostConnections) return say("421 Too many are here");
        say("220 Ready");
        std::string line;
        while (readLine(line) && line != "QUIT") {
            work();
            const std::size_t end = std::min(line.find(' '), line.size());
            obey(line.substr(0, end), line.substr(std::min(end + 1, line.size())));
        }
    }

private:
    void say(const std::string& answer) {
        control_.send((answer + "\r\n").data(), static_cast<int>(answer.size() + 2), DataPatience);
    }

    bool readLine(std::string& line) {
        std::size_t end;
        while ((end = unread_.find("\r\n")) == std::string::npos) {
            char piece[1000];
            const int count = control_.recv(piece, sizeof piece, -1);
            if (count <= 0) return false;
            unread_.append(piece, count);
        }
        line = unread_.substr(0, end);
        unread_.erase(0, end + 2);
        return true;
    }

    std::string pathOf(const std::string& name) const {
        return drive().root + (name.starts_with('/') ? name : folder_ + "/" + name);
    }

    void obey(const std::string& verb, const std::string& argument) {
        const std::string path = pathOf(argument);
        if (verb == "USER") return say("331 And the password?");
        if (verb == "PASS" || verb == "TYPE" || verb == "NOOP") return say("200 Done");
        if (verb == "PASV") return offerData();
        if (verb == "LIST") return sendList();
        if (verb == "RETR") return sendFile(path);
        if (verb == "STOR" || verb == "APPE") return receiveFile(path, verb == "APPE" ? O_APPEND : O_TRUNC);
        if (verb == "SIZE") return tellSize(path);
        if (verb == "REST") {
            offset_ = std::stoll(argument);
            return say("350 From there on");
        }
        if (verb == "RNFR") {
            renamed_ = path;
            return say(fs::exists(path) ? "350 To what?" : "550 There is none");
        }
        if (verb == "CWD") {
            const bool isThere = fs::is_directory(path);
            if (isThere) folder_ = argument == "/" ? "" : path.substr(std::string(drive().root).size());
            return say(isThere ? "250 Done" : "550 There is none");
        }
        say(drive().trouble != Drive::ReadOnly && change(verb, path) ? "250 Done" : "550 No");
    }

    bool change(const std::string& verb, const std::string& path) const {
        std::error_code error;
        if (verb == "MKD") return fs::create_directory(path, error);
        if (verb == "DELE") return !fs::is_directory(path) && fs::remove(path, error);
        if (verb == "RMD" && ftpServer->removesFull) return fs::remove_all(path, error) > 0;
        if (verb == "RMD") return fs::is_directory(path) && fs::remove(path, error);
        if (verb == "RNTO") fs::rename(renamed_, path, error);
        return verb == "RNTO" && !error;
    }

    void tellSize(const std::string& path) {
        std::error_code error;
        const auto size = ftpServer->tellsSizes ? fs::file_size(path, error) : 0;
        say(!ftpServer->tellsSizes ? "502 What?" : error ? "550 There is none" : "213 " + std::to_string(size));
    }

    void offerData() {
        const int port = FirstDataPort + ++transfers % DataPorts;
        passive_.emplace(IPVersion::v4, SocketType::stream);
        passive_->open();
        passive_->bind(Endpoint::any(IPVersion::v4, port));
        passive_->listen(1);
        say("227 Here (127,0,0,1," + std::to_string(port / 256) + "," + std::to_string(port % 256) + ")");
    }

    /// Whether the client has come for the data.
    bool begin(QNSocket& data) {
        const bool isThere = passive_ && passive_->accept(data, DataPatience) == 0;
        passive_.reset();
        say(isThere ? "150 It begins" : "425 Where are you?");
        return isThere;
    }
    void end(QNSocket& data, const std::string& failure) {
        data.close();
        say(failure.empty() ? "226 Done" : failure);
    }

    static bool breaks() { return drive().trouble == Drive::Breaks && isChance(30); }

    void sendList() {
        std::map<std::string, std::string> lines;
        std::error_code error;
        for (const auto& entry : fs::directory_iterator(drive().root + folder_, error)) {
            const bool isFolder = entry.is_directory();
            const std::string name = entry.path().filename(), size = std::to_string(isFolder ? 0 : entry.file_size());
            lines[name] = ftpServer->listsAsDos ? "01-31-26  11:59PM  " + (isFolder ? "<DIR>" : size) + "  " + name
                                                : (isFolder ? "drwxr-xr-x" : "-rw-r--r--") + (" 1 me us " + size) +
                                                      " Jan 31 23:59 " + name;
        }
        std::string text;
        for (const auto& [name, line] : lines) text += line + "\r\n";
        QNSocket data(IPVersion::v4, SocketType::stream);
        if (!begin(data)) return;
        const bool isBroken = breaks();
        if (!isBroken) data.send(text.data(), static_cast<int>(text.size()), DataPatience);
        end(data, isBroken ? "426 It broke" : "");
    }

    void sendFile(const std::string& path) {
        const std::int64_t offset = std::exchange(offset_, 0);  // also where there is no such file
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) return say("550 There is none");
        QNSocket data(IPVersion::v4, SocketType::stream);
        if (begin(data)) end(data, send(file, offset, data));
        close(file);
    }
    std::string send(int file, std::int64_t offset, QNSocket& data) const {
        char piece[50'000];
        for (ssize_t count; (count = pread(file, piece, sizeof piece, offset)) > 0; offset += count) {
            work();
            if (breaks() || data.send(piece, static_cast<int>(count), -1) != count) return "426 It broke";
        }
        return "";
    }

    void receiveFile(const std::string& path, int how) {
        const bool isRefused = drive().trouble == Drive::ReadOnly;
        const int file = isRefused ? -1 : open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | how, 0644);
        if (file < 0) {
            noteRefusal(path);
            return say("550 No");
        }
        QNSocket data(IPVersion::v4, SocketType::stream);
        if (begin(data)) {
            const std::string failure = receive(file, data);
            if (!failure.empty()) noteRefusal(path);
            end(data, failure);
        }
        close(file);
    }
    /// What was on its way is lost, as the recorder hears of it only with the next pictures.
    static void noteRefusal(const std::string& path) {
        ftpServer->hasRefused = true;
        for (Camera& camera : *ledger) {
            const std::string folder = "/" + vexcore::sourceFolderName(camera.source()) + "/";
            if (path.find(folder) != std::string::npos) camera.excuse(10 * Second, 0);
        }
    }
    static std::string receive(int file, QNSocket& data) {
        char piece[50'000];
        for (int count; (count = data.recv(piece, sizeof piece, -1)) > 0;) {
            work();
            if (breaks()) return "426 It broke";
            if (drive().trouble == Drive::ReadOnly) return "451 No";
            if (write(file, piece, count) != count) return std::to_string(ftpServer->fullCode) + " No";
        }
        return "";
    }

    QNSocket& control_;
    std::string unread_, folder_, renamed_;
    std::optional<QNSocket> passive_;
    std::int64_t offset_ = 0;
};

void run() {
    QNSocket listener(IPVersion::v4, SocketType::stream);
    listener.open();
    if (!listener.bind(Endpoint::any(IPVersion::v4, Drive::ServerPort)) || !listener.listen(100))
        fail("the FTP server can't start");
    while (true) {
        const auto control = std::make_shared<QNSocket>(IPVersion::v4, SocketType::stream);
        if (listener.accept(*control, -1) != 0) fail("the FTP server can't go on");
        std::thread([control] {
            ++connections;
            Session(*control).serve();
            --connections;
        }).detach();
    }
}

}  // namespace

void buildFtpServer(Drive& drive) {
    static constexpr int fullCodes[] = {452, 552, 451, 426};
    drive.isServer = true;
    ftpServer->drive = &drive;
    ftpServer->listsAsDos = isChance(30);
    ftpServer->tellsSizes = isChance(70);
    ftpServer->removesFull = isChance(30);
    ftpServer->mostConnections = static_cast<int>(randomBetween(ledger->recorderCount * (ledger->cameraCount + 3), 20));
    ftpServer->fullCode = fullCodes[random(4)];
    note(std::string(drive.root) + " belongs to an FTP server for " + std::to_string(ftpServer->mostConnections) +
         " connections, which says " + std::to_string(ftpServer->fullCode) + " when it is full" +
         (ftpServer->listsAsDos ? ", lists as DOS does" : "") + (ftpServer->tellsSizes ? "" : ", tells no sizes") +
         (ftpServer->removesFull ? ", removes full folders" : ""));
}

void followFtpServer() {
    if (ftpServer->drive == nullptr) return;
    const bool isOff = drive().trouble == Drive::Gone;
    if (isOff) {
        killProgram(Number);
    } else if (!isRunning(Number)) {
        startProgram(Number, run);
    }
}

}  // namespace life
