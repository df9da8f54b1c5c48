#include "pelorus/searcher/DeviceList.h"

#include <gtest/gtest.h>

#include <QHeaderView>

#include "tests/pelorus/searcher/Window.h"

namespace pelorus {

TEST(DeviceListTest, ADeviceThatIsFoundAgainKeepsItsRowAndShowsWhatHasChanged) {
    const Window qt;
    DeviceList list{SearcherToolConfigReader(sampleConfigPath())};
    const auto texts = [&](int row) {
        QStringList cells;
        for (int column = 0; column < list.columnCount(); ++column) cells << list.cellText(row, column);
        return cells;
    };
    auto device = FoundDeviceInfo().setDeviceId("a").setControlPort(30001).setIp("10.0.0.9").setProductModel("C1");
    list.showDevice(device);
    list.showDevice(FoundDeviceInfo(device).setDeviceId("A").setIp("10.0.0.10"));
    for (int click = 0; click < 2; ++click) emit list.horizontalHeader()->sectionClicked(3);
    ASSERT_EQ(texts(0), QStringList({"2", "A", "30001", "10.0.0.10", "C1", ""}));

    device.setControlPort(8000).setIp("10.0.0.11").setProductModel("C2").setVersion(Version().setSoftwareVer("2.0"));
    list.showDevice(device);
    EXPECT_EQ(texts(1), QStringList({"1", "a", "8000", "10.0.0.11", "C2", "2.0"}));
    EXPECT_EQ(list.deviceAt(1), device);
    EXPECT_EQ(list.rowCount(), 2);
}

}  // namespace pelorus
