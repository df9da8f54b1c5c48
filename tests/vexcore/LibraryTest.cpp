#include <gtest/gtest.h>

#include <type_traits>

#include "vexcore/CharSet.h"
#include "vexcore/ErrorInfoHelper.h"
#include "vexcore/IAlarmCenter2MessageListener.h"
#include "vexcore/Settings.h"
#include "vexcore/VexSdkVersion.h"

static_assert(!std::is_copy_constructible_v<vexcore::ErrorInfoHelper>);

TEST(Library, TellsItsVersion) {
    long version = 0;
    vexcore::VexSdkVersion::getVersion(version);
    EXPECT_EQ(version, 0x00010005);
}

TEST(Library, SharesOneStateWithTheApplication) {
    EXPECT_EQ(vexcore::CharSet::getCharSet(), 1);
    vexcore::CharSet::setCharSet(0);
    EXPECT_EQ(vexcore::CharSet::getCharSet(), 0);
    vexcore::CharSet::setCharSet(1);
    EXPECT_EQ(vexcore::Settings::instance().passwordFieldKey.size(), 36U);
    EXPECT_TRUE(vexcore::Settings::instance().tlsCheckPeer);
}

TEST(Library, CopiesAListenerWithItsId) {
    struct Listener : vexcore::IAlarmCenter2MessageListener {
        int onMessage(const char*, const char*, int) override { return 0; }
    };
    Listener listener;
    EXPECT_EQ(listener.getListenerId(), 0);
    listener.setListenerId(7);
    const Listener copy(listener);
    listener.setListenerId(8);
    EXPECT_EQ(copy.getListenerId(), 7);
}
