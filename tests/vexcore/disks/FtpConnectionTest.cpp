#include "vexcore/disks/FtpConnection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "vexcore/disks/FtpDisk.h"

using namespace vexcore;
using quenor::QNSocket;

namespace {

/// By the whole command or its verb, "" for the greeting and "data" for what LIST and RETR send. An empty answer never
/// comes.
using Answers = std::map<std::string, std::string>;

/// A server that answers as a test wants it, one connection after the other.
class ScriptedServer {
public:
    /// `pause` comes before each byte of data.
    explicit ScriptedServer(Answers answers, std::function<void()> pause = {})
        : answers_(std::move(answers)),
          pause_(std::move(pause)),
          listener_(quenor::IPVersion::v4, quenor::SocketType::stream),
          data_(quenor::IPVersion::v4, quenor::SocketType::stream) {
        for (QNSocket* socket : {&listener_, &data_}) {
            EXPECT_TRUE(socket->open() && socket->bind({"127.0.0.1", 0}) && socket->listen(8));
        }
        thread_ = std::thread([this] {
            for (;;) {
                QNSocket connection(quenor::IPVersion::v4, quenor::SocketType::stream);
                if (listener_.accept(connection, -1) != 0) return;
                serve(connection);
            }
        });
    }
    ~ScriptedServer() {
        listener_.interrupt();
        data_.interrupt();
        thread_.join();
    }
    FtpAccount account(int patienceMs = 3000) {
        return {"127.0.0.1:" + std::to_string(listener_.getLocalAddress()->port), "me", "secret", patienceMs};
    }
    std::atomic<int> heldUpMs{0};  // before each transfer
    std::vector<std::string> commands() {
        const std::lock_guard guard(mutex_);
        return commands_;
    }

private:
    std::string answerTo(const std::string& verb) {
        const int port = data_.getLocalAddress()->port;
        // An address that nobody has: the client is to stay with this one.
        const std::string place = std::to_string(port / 256) + "," + std::to_string(port % 256);
        const Answers usual{{"", "220-Welcome\r\n230 not yet\r\n220 Ready"},
                            {"USER", "331 Password"},
                            {"PASV", "227 Passive (192,0,2,1," + place + ")"}};
        for (const Answers* answers : {&std::as_const(answers_), &usual}) {
            if (const auto found = answers->find(verb); found != answers->end()) return found->second;
        }
        return "200 Fine";
    }
    void serve(QNSocket& connection) {
        const auto say = [&](const std::string& text) {
            if (!text.empty()) connection.send((text + "\r\n").data(), int(text.size()) + 2, 1000);
        };
        say(answerTo(""));
        std::string text;
        char piece[512];
        for (int count; (count = connection.recv(piece, sizeof piece, 20'000)) > 0;) {
            text.append(piece, count);
            for (std::size_t end; (end = text.find("\r\n")) != std::string::npos; text.erase(0, end + 2)) {
                const std::string line = text.substr(0, end), verb = line.substr(0, line.find(' '));
                {
                    const std::lock_guard guard(mutex_);
                    commands_.push_back(line);
                }
                if (verb == "LIST" || verb == "RETR" || verb == "APPE") {
                    QNSocket data(quenor::IPVersion::v4, quenor::SocketType::stream);
                    EXPECT_EQ(data_.accept(data, 20'000), 0);
                    std::this_thread::sleep_for(std::chrono::milliseconds(heldUpMs));
                    say("150 Here it comes");
                    const std::string listing = answerTo("data");
                    const std::size_t length = pause_ ? 1 : listing.size();
                    for (std::size_t at = 0; at < listing.size(); at += length) {
                        if (pause_) pause_();
                        data.send(&listing[at], int(length), 1000);
                    }
                }
                say(answerTo(answers_.contains(line) ? line : verb));
            }
        }
        say("250 Late");
    }

    const Answers answers_;
    const std::function<void()> pause_;
    QNSocket listener_, data_;
    std::mutex mutex_;
    std::vector<std::string> commands_;
    std::thread thread_;
};

bool open(FtpConnection& connection, const FtpAccount& account) {
    return connection.connect(account) && connection.logIn(account);
}

constexpr char Listing[] = "total 2\r\n-rw-r--r-- 1 u g 5000000000 Jan 31 23:59 a b.ts\r\n";

}  // namespace

TEST(FtpConnection, GivesUpWhenAnAnswerDoesNotCome) {
    ScriptedServer server(Answers{{"DELE", ""}});
    FtpConnection connection;
    ASSERT_TRUE(open(connection, server.account(500)));
    EXPECT_EQ(connection.command("DELE", "/a"), 0);
    EXPECT_FALSE(connection.isOpen());
    EXPECT_EQ(connection.command("RNTO", "/b"), 0);
    EXPECT_THAT(server.commands(), testing::ElementsAre("USER me", "PASS secret", "TYPE I", "DELE /a"));
}

TEST(FtpConnection, WaitsToReadAFileWhileSomebodyAddsToIt) {
    ScriptedServer server(Answers{{"data", "film"}});
    server.heldUpMs = 2000;
    FtpConnection connection;
    ASSERT_TRUE(open(connection, server.account(1000)));
    ASSERT_TRUE(connection.begin("RETR", "/a"));
    char film[10];
    EXPECT_EQ(connection.receive(film, sizeof film), 4);
    EXPECT_TRUE(connection.end());
    EXPECT_FALSE(connection.begin("APPE", "/a"));
    EXPECT_TRUE(connection.isHeldUp());
}

TEST(FtpConnection, TakesNoAnswerThatWasThereBeforeItsQuestion) {
    ScriptedServer server(Answers{{"NOOP", "200 Fine\r\n250 Deleted"}, {"DELE", "550 No"}});
    FtpConnection connection;
    ASSERT_TRUE(open(connection, server.account()));
    EXPECT_EQ(connection.command("NOOP"), 200);
    EXPECT_EQ(connection.command("DELE", "/a"), 0);
    EXPECT_FALSE(connection.isOpen());
}

TEST(FtpConnection, StaysOpenWhenTheServerRefusesTheRestOfAFile) {
    ScriptedServer server(Answers{{"data", ""}, {"APPE", "452 Disk full"}});
    FtpConnection connection;
    ASSERT_TRUE(open(connection, server.account()));
    ASSERT_TRUE(connection.begin("APPE", "/a"));
    const std::string piece(1 << 20, 'x');
    while (connection.send(piece.data(), int(piece.size()))) {
    }
    EXPECT_TRUE(connection.isOpen());
    EXPECT_EQ(connection.command("NOOP"), 200);
}

TEST(FtpConnection, SendsNoSecondCommand) {
    ScriptedServer server(Answers{});
    FtpConnection connection;
    ASSERT_TRUE(open(connection, server.account()));
    for (const std::string& name : {std::string("a\r\nDELE b"), std::string("a\nDELE b"), std::string("a\0b", 3)}) {
        EXPECT_EQ(connection.command("MKD", name), 0);
    }
    EXPECT_TRUE(connection.succeeds("MKD", "c"));
    EXPECT_THAT(server.commands(), testing::ElementsAre("USER me", "PASS secret", "TYPE I", "MKD c"));
}

TEST(FtpConnection, LogsInOnlyWhereItIsWelcome) {
    const struct {
        Answers answers;
        bool welcome;
    } cases[] = {{{{"USER", "230 No password needed"}}, true},
                 {{{"USER", "530 No"}}, false},
                 {{{"PASS", "530 No"}}, false},
                 {{{"", "421 Too many"}}, false},
                 {{{"", "hello"}}, false}};
    for (const auto& c : cases) {
        ScriptedServer server(c.answers);
        FtpConnection connection;
        EXPECT_EQ(open(connection, server.account()), c.welcome);
    }
    EXPECT_FALSE(FtpConnection().connect({"127.0.0.1:0", "me", "secret"}));
}

TEST(FtpDisk, ComesBackToWhoeverRefusesItsLoginAfterMinutesOnly) {
    const struct {
        Answers answers;
        bool isRefusal;
    } cases[] = {{{{"PASS", "530 Wrong"}}, true},
                 {{{"USER", "530 Unknown"}}, true},
                 {{{"PASS", "421 Too many"}}, false},
                 {{{"PASS", ""}}, false}};
    for (const auto& c : cases) {
        ScriptedServer server(c.answers);
        const auto countLogins = [&] {
            const auto commands = server.commands();
            return std::count(commands.begin(), commands.end(), "USER me");
        };
        FtpAccount account = server.account(200);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(FtpDisk("root", account, "/rec").check(), Disk::Failed);
        EXPECT_EQ(countLogins() == 1, c.isRefusal);
        if (!c.isRefusal) continue;
        account.password = "another";
        EXPECT_EQ(FtpDisk("root", account, "/rec").check(), Disk::Failed);
        EXPECT_EQ(countLogins(), 2);
        quenor::ClockShift clock;
        clock.advance(301'000'000);
        EXPECT_EQ(FtpDisk("root", account, "/rec").check(), Disk::Failed);
        EXPECT_EQ(countLogins(), 3);
    }
}

TEST(FtpDisk, WaitsOnceForAServerThatSaysNothing) {
    quenor::ClockShift clock;
    QNSocket listener(quenor::IPVersion::v4, quenor::SocketType::stream);
    ASSERT_TRUE(listener.open() && listener.bind({"127.0.0.1", 0}) && listener.listen(8));
    std::atomic<int> clients{0};
    std::thread server([&] {
        for (;;) {
            QNSocket client(quenor::IPVersion::v4, quenor::SocketType::stream);
            if (listener.accept(client, -1) != 0) return;
            ++clients;
            clock.advance(30'000'000);
        }
    });
    FtpDisk disk("root", {"127.0.0.1:" + std::to_string(listener.getLocalAddress()->port), "me", "secret"}, "/rec");
    std::vector<quenor::FolderEntry> entries;
    for (int i = 0; i < 3; ++i) EXPECT_FALSE(disk.list("root", entries));
    EXPECT_EQ(clients, 1);
    clock.advance(11'000'000);
    EXPECT_FALSE(disk.list("root", entries));
    EXPECT_EQ(clients, 2);
    EXPECT_EQ(disk.check(), Disk::Failed);  // who looks after it asks at once
    EXPECT_EQ(clients, 3);
    listener.interrupt();
    server.join();
}

TEST(FtpDisk, TakesNoListThatLacksSomething) {
    const struct {
        Answers answers;
        bool complete;
    } cases[] = {{{{"data", Listing}, {"LIST", "226 Done"}}, true},
                 {{{"data", Listing}, {"LIST", "426 Broke off"}}, false},
                 {{{"data", Listing}, {"LIST", "451 Disk error"}}, false},
                 {{{"data", std::string(Listing) + "-rw-r--r-- 1 u"}, {"LIST", "226 Done"}}, false},
                 {{{"data", "Quota: 5 %\r\n" + std::string(Listing)}, {"LIST", "226 Done"}}, true},
                 {{{"CWD", "550 No such folder"}}, false}};
    for (const auto& c : cases) {
        ScriptedServer server(c.answers);
        FtpDisk disk("root", server.account(), "/rec");
        std::vector<quenor::FolderEntry> entries;
        EXPECT_EQ(disk.list("root", entries), c.complete);
        EXPECT_EQ(entries.size(), c.complete ? 1 : 0);
    }
}

TEST(FtpDisk, TakesNoListBeyondItsLimits) {
    std::string many;
    while (many.size() < 1000 * std::string(Listing).size()) many += Listing;
    const std::string listing = "-rw 1 u g 1 Jan 1 2024 " + std::string(100'000, 'a') + "\n";
    std::size_t& limit = quenor::Settings::instance().folderEntries;
    const std::size_t usual = std::exchange(limit, 500);
    for (const std::string& data : {many, listing}) {
        ScriptedServer server({{"data", data}, {"LIST", "226 Done"}});
        std::vector<quenor::FolderEntry> entries;
        EXPECT_FALSE(FtpDisk("root", server.account(), "/rec").list("root", entries));
        limit = 5000;
        EXPECT_TRUE(FtpDisk("root", server.account(), "/rec").list("root", entries));
        limit = 500;
    }
    limit = usual;
}

TEST(FtpDisk, LeavesAServerAloneThatSendsNextToNothing) {
    const auto list = [](FtpDisk& disk) {
        std::vector<quenor::FolderEntry> entries;
        return disk.list("root", entries);
    };
    const auto read = [](FtpDisk& disk) {
        char data[1000];
        const auto file = disk.open("root/a", FileUse::Read);
        return file != nullptr && file->read(data, sizeof data, 0) > 0;
    };
    for (const std::function<bool(FtpDisk&)>& use : {std::function(list), std::function(read)}) {
        quenor::ClockShift clock;
        const Answers answers{{"data", Listing}, {"LIST", "226 Done"}, {"SIZE", "213 1000"}, {"RETR", "226 Done"}};
        // No more often: it may go on sending for a moment after the disk has left.
        ScriptedServer server(answers, [&, times = 4]() mutable {
            if (times-- > 0) clock.advance(50'000'000);
        });
        FtpDisk disk("root", server.account(100'000), "/rec");
        EXPECT_FALSE(use(disk));
        const std::size_t asked = server.commands().size();
        EXPECT_FALSE(use(disk));
        EXPECT_EQ(disk.check(), Disk::Failed);
        EXPECT_EQ(server.commands().size(), asked);
        clock.advance(301'000'000);
        EXPECT_EQ(disk.check(), Disk::Usable);
    }
}

TEST(FtpDisk, TakesNoFileForMissingWhoseLineItCannotRead) {
    const std::string listing = "-rw-r--r-- 1 u g ? Jan 31 23:59 odd.ts\r\n" + std::string(Listing);
    ScriptedServer server(
        {{"data", listing}, {"SIZE", "550 No"}, {"CWD /rec/odd.ts", "550 No"}, {"CWD /rec/other.ts", "550 No"}});
    FtpDisk disk("root", server.account(), "/rec");
    EXPECT_EQ(disk.presenceOf("root/odd.ts"), Disk::Presence::Unknown);
    EXPECT_EQ(disk.presenceOf("root/other.ts"), Disk::Presence::No);
}

TEST(FtpListing, ReadsBothMannersAndNoNameThatLeavesItsFolder) {
    const struct {
        std::string text, names;
        std::int64_t length;
    } cases[] = {
        {Listing, "a b.ts;", 5'000'000'000},
        {"drwxr-xr-x 2 u g 4096 Jan  1  2024 rec\r\nlrwxrwxrwx 1 u g 9 Jan 1 2024 to -> /etc\r\n", "rec/;to;", 4096},
        {"01-31-24  11:59PM       <DIR>          a b\n01-31-24  11:59PM  17 c\n", "a b/;c;", 0},
        {"总计 12\n-rw 1 u g 17 Jan 1 2024 a\n", "a;", 17},
        {"insgesamt 0\r\n", "", 0},
        {"-rw 1 a user domain users 17 Jan 1 23:59 a b\n-rw 1 u 17 Jan 31 23:59 a b c\n", "a b;a b c;", 17},
        {"-rw 1 u 2 team 7 17 Jan 31 2024 7 5 Jan 31 23:59 a\n-rw 1 7 8 9 31 Jan 23:59 2024\n",
         "7 5 Jan 31 23:59 a;2024;", 17},
        {"-rw 1 u g 17 2024-01-31 23:59:59.0 +0100 a b\n", "a b;", 17},
        {"drwx 2 u g 1 Jan 1 2024 .\ndrwx 2 u g 1 Jan 1 2024 ..\n01-31-24 11:59PM <DIR> ..\n", "", 0},
        {"-rw 1 u g 1 Jan 1 2024 ../../etc\n-rw 1 u g 1 Jan 1 2024 a\\b\n-rw 1 u g 1 Jan 1 2024 a\rDELE b\n", "", 0}};
    for (const auto& c : cases) {
        FtpList list;
        EXPECT_TRUE(parseFtpListing(c.text, list)) << c.text;
        std::string names;
        for (const FtpEntry& entry : list.entries) names += entry.name + (entry.isFolder ? "/;" : ";");
        EXPECT_EQ(names, c.names);
        EXPECT_EQ(list.entries.empty() ? 0 : list.entries[0].length, c.length);
    }
    FtpList list;
    EXPECT_FALSE(parseFtpListing("ls: cannot open directory\r\n", list));
}
