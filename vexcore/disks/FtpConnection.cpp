#include "vexcore/disks/FtpConnection.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "platform/Clock.h"
#include "platform/Resolve.h"

namespace vexcore {

using quenor::Endpoint;
using quenor::QNSocket;

namespace {

constexpr int ConnectPatience = 5'000;
// Servers look up the name of whoever comes, in vain where no name server answers.
constexpr int GreetingPatience = 30'000;
constexpr int LongPatience = 10'000;  // some still write what they have received
constexpr std::size_t LongestLine = 4096;
constexpr int MostLines = 1000;

std::optional<Endpoint> findServer(const std::string& server) {
    const std::size_t colon = server.find(':');
    const std::string port = colon == std::string::npos ? "ftp" : server.substr(colon + 1);
    const std::int64_t number = port == "ftp" ? 21 : quenor::leadingInteger(port);
    const std::string host = server.substr(0, colon);
    if (host.empty() || number <= 0 || number > 65535) return std::nullopt;
    const auto address = quenor::resolveHost(host, quenor::IPVersion::v4, ConnectPatience);
    if (!address || address->version() != quenor::IPVersion::v4) return std::nullopt;
    return Endpoint{address->text(), static_cast<std::uint16_t>(number), quenor::IPVersion::v4};
}

std::unique_ptr<QNSocket> connectTo(const Endpoint& peer) {
    auto socket = std::make_unique<QNSocket>(peer.version, quenor::SocketType::stream);
    return socket->open() && socket->connect(peer, ConnectPatience) ? std::move(socket) : nullptr;
}

/// The port in "(h1,h2,h3,h4,p1,p2)", 0 without one.
std::uint16_t passivePort(const std::string& text) {
    const std::size_t begin = text.find('(');
    if (begin == std::string::npos) return 0;
    std::array<unsigned, 6> n;
    if (std::sscanf(text.c_str() + begin, "(%3u,%3u,%3u,%3u,%3u,%3u", &n[0], &n[1], &n[2], &n[3], &n[4], &n[5]) != 6) {
        return 0;
    }
    return n[4] > 255 || n[5] > 255 ? 0 : static_cast<std::uint16_t>(n[4] << 8 | n[5]);
}

}  // namespace

FtpConnection::~FtpConnection() {
    // The answer doesn't matter any more.
    if (isOpen_ && data_ == nullptr) control_->send("QUIT\r\n", 6, patienceMs_);
}

bool FtpConnection::connect(const FtpAccount& account) {
    patienceMs_ = account.patienceMs;
    const auto server = findServer(account.server);
    if (server) control_ = connectTo(*server);
    isOpen_ = control_ != nullptr;
    if (isOpen_ && readAnswer(GreetingPatience) / 100 != 2) giveUp();
    return isOpen_;
}

bool FtpConnection::logIn(const FtpAccount& account) {
    patienceMs_ = 3 * account.patienceMs;  // some take seconds to check a password, so that nobody tries many
    const int user = command("USER", account.user);
    const bool isWelcome = user / 100 == 3 ? succeeds("PASS", account.password) : user / 100 == 2;
    patienceMs_ = account.patienceMs;
    // For all that follows: bytes arrive as they are.
    if (isWelcome && succeeds("TYPE", "I")) return true;
    quenor::DebugPrinter::print(1, "No login at the FTP server %s\n", account.server.c_str());
    if (isOpen_) giveUp();
    return false;
}

int FtpConnection::giveUp() {
    isOpen_ = false;
    data_ = nullptr;
    control_->close();
    return 0;
}

int FtpConnection::command(std::string_view verb, std::string_view argument) {
    answer_ = 0;
    if (!isOpen_ || argument.find_first_of(std::string_view("\r\n\0", 3)) != std::string_view::npos) return 0;
    // What is there before the question answers another one, or says goodbye.
    if (!unread_.empty() || control_->waitReadable(0) != QNSocket::timedOut) return giveUp();
    std::string line(verb);
    if (!argument.empty()) line.append(" ").append(argument);
    line += "\r\n";
    const int length = static_cast<int>(line.size());
    return control_->send(line.data(), length, patienceMs_) == length ? readAnswer(patienceMs_) : giveUp();
}

bool FtpConnection::readLine(std::string& line, std::int64_t deadline) {
    std::size_t end;
    while ((end = unread_.find('\n')) == std::string::npos) {
        const std::int64_t left = (deadline - quenor::Clock::steady()) / 1000;
        char piece[1024];
        const int count = left <= 0 || unread_.size() > LongestLine
                              ? -1
                              : control_->recv(piece, sizeof piece, static_cast<int>(left));
        if (count <= 0) return false;
        unread_.append(piece, count);
    }
    line = unread_.substr(0, end);
    unread_.erase(0, end + 1);
    if (line.ends_with('\r')) line.pop_back();
    return true;
}

bool FtpConnection::saysFull() const {
    // For folders there is no such number, so that many servers add the system's words.
    return answer_ == 452 || answer_ == 552 || text_.find("No space left") != std::string::npos ||
           text_.find("quota exceeded") != std::string::npos;
}

/// An answer of several lines begins with "220-" and ends with a line that begins with "220 ".
int FtpConnection::readAnswer(int patienceMs) {
    answer_ = 0;
    const std::int64_t deadline = quenor::Clock::steady() + patienceMs * std::int64_t{1000};
    std::string line;
    if (!readLine(line, deadline) || line.size() < 3 || !quenor::isDigits(line.substr(0, 3))) return giveUp();
    const std::string code = line.substr(0, 3);
    if (line.size() > 3 && line[3] == '-') {
        int lines = 0;
        do {
            if (++lines > MostLines || !readLine(line, deadline)) return giveUp();
        } while (line != code && !line.starts_with(code + " "));
    }
    text_ = line.substr(std::min<std::size_t>(4, line.size()));
    answer_ = quenor::leadingInt(code);
    return answer_ == Goodbye ? giveUp() : answer_;
}

bool FtpConnection::openData() {
    if (!succeeds("PASV")) return false;
    const std::uint16_t port = passivePort(text_);
    // The answer names an address too. It isn't needed, and it could aim this side at any other computer.
    Endpoint peer = control_->getAddress();
    peer.port = port;
    if (port != 0) data_ = connectTo(peer);
    if (data_ == nullptr) giveUp();
    return data_ != nullptr;
}

bool FtpConnection::begin(std::string_view verb, std::string_view path, std::int64_t offset) {
    if (!openData()) return false;
    bool started = offset == 0 || command("REST", std::to_string(offset)) / 100 == 3;
    // vsftpd sends a file only while nobody adds to it, and over a slow line an upload takes some seconds.
    const int patience = std::exchange(patienceMs_, verb == "RETR" ? std::max(patienceMs_, LongPatience) : patienceMs_);
    started = started && command(verb, path) / 100 == 1;
    patienceMs_ = patience;
    isHeldUp_ = !isOpen_ && answer_ == 0;
    if (!started) data_ = nullptr;
    return started;
}

bool FtpConnection::hasArrived() { return data_ != nullptr && data_->waitReadable(0) == 0; }

int FtpConnection::receive(void* buffer, int size) {
    if (data_ == nullptr) return -1;
    const int count = data_->recv(buffer, size, patienceMs_);
    // The end of the data and a failure look alike here; the server's last answer tells them apart.
    if (count != QNSocket::timedOut) return std::max(count, 0);
    giveUp();
    return -1;
}

bool FtpConnection::send(const void* data, int length) {
    if (data_ == nullptr) return false;
    const int sent = data_->send(data, length, patienceMs_);
    if (sent == length) return true;
    data_ = nullptr;
    // A server whose disk is full ends the transfer and says so.
    if (sent == QNSocket::failed) {
        readAnswer(patienceMs_);
    } else {
        giveUp();
    }
    return false;
}

int FtpConnection::sendNoWait(const void* data, int length) {
    if (data_ == nullptr) return -1;
    const int sent = data_->sendNonBlocking(data, length);
    if (sent != QNSocket::failed) return std::max(sent, 0);
    data_ = nullptr;
    readAnswer(patienceMs_);
    return -1;
}

bool FtpConnection::waitWritable(int timeoutMs) { return data_ != nullptr && data_->waitWritable(timeoutMs) == 0; }

void FtpConnection::leave() {
    if (data_ == nullptr) return;
    data_->close();
    if (control_->waitReadable(patienceMs_) == QNSocket::timedOut) return;
    data_ = nullptr;
    readAnswer(patienceMs_);
}

bool FtpConnection::end() {
    if (data_ == nullptr) return false;
    data_ = nullptr;
    return isOpen_ && readAnswer(std::max(patienceMs_, LongPatience)) / 100 == 2;
}

}  // namespace vexcore
