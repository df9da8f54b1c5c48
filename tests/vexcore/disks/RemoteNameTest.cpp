#include "vexcore/disks/RemoteName.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(RemoteName, ReadsWhatItWrites) {
    for (const RemoteName& name : {RemoteName{"me", "secret", "host:2121", "/a/b", true},
                                   {"m(*@e", "p@ss)(", "host", "", true},
                                   {"me", "p)@ftp://x", "host", "/share/a@b", false},
                                   {"me", "", "host", "/s", false}}) {
        RemoteName read;
        EXPECT_TRUE(read.parse(name.toString())) << name.toString();
        EXPECT_EQ(read, name) << name.toString();
        const std::string shown = withoutAccount(name.toString());
        EXPECT_EQ(shown, (name.isFtp ? "ftp://" : "//") + name.server + name.folder);
    }
    RemoteName windows;
    ASSERT_TRUE(windows.parse("me(pass)@\\\\host\\share\\\\deep\\"));
    EXPECT_EQ(windows, (RemoteName{"me", "pass", "host", "/share/deep", false}));
    for (const char* text :
         {"", "/mnt/a@b", "(pass)@ftp://host", "me@ftp://host", "me(pass@ftp://host", "ftp://host"}) {
        EXPECT_FALSE(RemoteName().parse(text)) << text;
    }
}
