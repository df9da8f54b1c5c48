#include "vexcore/RemoteYRBProtocolConfigure.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/ScriptProgram.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/CWMPParam.h"
#include "vexcore/RemoteTextFile.h"

namespace vexcore {
namespace {

/// The names and passwords of a server for CWMP, in the file that devices share with us.
class PlatformAccount : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(file_.open("ThirdProtocolConfigure.xml"), 0); }

    std::string asDevice(const std::string& line) const {
        judge_.writeLine(line);
        return judge_.readLine();
    }
    std::string get() {
        CWMPParam param;
        if (const int result = protocols_.getCWMPParam(param)) return std::to_string(result);
        return std::string(param.getACSUserName()) + '\t' + param.getACSPassword() + '\t' + param.getCPEUserName() +
               '\t' + param.getCPEPassword();
    }

    const OlderDevice device_;
    const ScriptProgram judge_{"vexcore/configure/platform-settings.py"};
    RemoteTextFile file_{device_.account()};
    RemoteYRBProtocolConfigure protocols_{device_.account()};
};

TEST_F(PlatformAccount, IsWhatTheDeviceHas) {
    const std::string texts = "operator\tsecretM\t中文 <&>\t";  // the second ends in a zero once it's enciphered
    ASSERT_EQ(file_.write(asDevice(texts)), 0);
    EXPECT_EQ(get(), texts);

    CWMPParam param;
    param.setACSUserName("operator");
    param.setACSPassword("secretM");
    param.setCPEUserName("中文 <&>");
    std::string written;
    ASSERT_EQ(protocols_.setCWMPParam(param), 0);
    ASSERT_EQ(file_.read(written), 0);
    std::erase(written, '\n');
    EXPECT_EQ(asDevice(written), texts);
}

TEST_F(PlatformAccount, MayStandThereInTheClear) {
    const auto write = [this](const std::string& password) {
        return file_.write("<ThirdProtocolConfigure><CWMPParam ACSUserName=\"operator\" ACSPassword=\"" + password +
                           "\"/></ThirdProtocolConfigure>");
    };
    ASSERT_EQ(write("~[V!a@-n#t$"), 0);  // shorter than what marks the others
    EXPECT_EQ(get(), "operator\t~[V!a@-n#t$\t\t");
    ASSERT_EQ(write("~[V!a@-n#t$[r%^e&amp;*)(no base64!"), 0);
    EXPECT_EQ(get(), "-502");
}

}  // namespace
}  // namespace vexcore
