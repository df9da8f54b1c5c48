#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/net/QNSocket.h"

namespace vexcore {

/// Who logs in where.
struct FtpAccount {
    std::string server;  // with ":" and the port, if it isn't 21
    std::string user;
    std::string password;
    int patienceMs = 3000;  // how long an answer may take
};

/// A connection to an FTP server, for one thread at a time. Questions and answers stay in step: once an answer is late
/// or can't be understood, the connection is closed, so that it never answers the next question. FTP sends passwords
/// and files in clear text.
class FtpConnection {
public:
    FtpConnection() = default;
    ~FtpConnection();
    FtpConnection(const FtpConnection&) = delete;
    FtpConnection& operator=(const FtpConnection&) = delete;

    /// Connects, and waits for the server's greeting.
    bool connect(const FtpAccount& account);
    /// Comes next.
    bool logIn(const FtpAccount& account);
    /// False from the moment when it failed; a command that the server refuses is no failure.
    bool isOpen() const { return isOpen_; }
    /// Whether it is open without a transfer.
    bool isIdle() const { return isOpen_ && data_ == nullptr; }

    /// The three digits of the answer, 0 without one. An argument that would be a second command isn't sent.
    int command(std::string_view verb, std::string_view argument = {});
    bool succeeds(std::string_view verb, std::string_view argument = {}) { return command(verb, argument) / 100 == 2; }
    /// The server says it of itself: nobody answers any more.
    static constexpr int Goodbye = 421;
    /// The digits of the last answer, also of one with which it ended; 0 when none came.
    int answer() const { return answer_; }
    /// Whether it was that there is no room left, or none for this account.
    bool saysFull() const;
    /// What stands behind them in the answer's last line.
    const std::string& text() const { return text_; }

    /// Closes it at once, whatever the server still wants to say. Always 0.
    int giveUp();

    // One transfer at a time, with no command before its end.

    /// Begins a transfer with RETR, APPE, STOR or LIST. A download may begin inside the file.
    bool begin(std::string_view verb, std::string_view path = {}, std::int64_t offset = 0);
    /// Whether the server got ready for it and then said nothing, as vsftpd does to who adds to a file that is played.
    bool isHeldUp() const { return isHeldUp_; }
    /// Whether the next call doesn't have to wait.
    bool hasArrived();
    /// Bytes, 0 at the end, -1 when it failed.
    int receive(void* buffer, int size);
    bool send(const void* data, int length);
    /// Sends what fits without waiting: the number of bytes, which may be 0, or -1 when it failed.
    int sendNoWait(const void* data, int length);
    bool waitWritable(int timeoutMs);
    /// True when the server confirms that everything has arrived.
    bool end();
    /// Leaves a download before its end. A server that notices says so, and is ready for the next command.
    void leave();

private:
    bool openData();
    int readAnswer(int patienceMs);
    bool readLine(std::string& line, std::int64_t deadline);

    std::unique_ptr<quenor::QNSocket> control_;
    std::unique_ptr<quenor::QNSocket> data_;
    int patienceMs_ = 0;
    bool isOpen_ = false;
    bool isHeldUp_ = false;
    std::string unread_;  // what has come behind the last line
    int answer_ = 0;
    std::string text_;
};

}  // namespace vexcore
