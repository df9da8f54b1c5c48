#include "vexcore/appliance/RecordAbnormalDetection.h"

#include <gtest/gtest.h>

#include "vexcore/appliance/CMSTSVideoDataProducer.h"

using namespace vexcore;

TEST(RecordAbnormalDetectionTest, NoticesARecordingThatStandsStill) {
    RecordAbnormalDetection::Statuses statuses{{"gate", 1, 0, 10}, {"gate", 2, -14, 5}};
    RecordAbnormalDetection detection([&] { return statuses; });
    EXPECT_TRUE(detection.check()) << "nothing to compare with";
    statuses[0].steps = 11;
    EXPECT_TRUE(detection.check()) << "the other one has no data";
    EXPECT_FALSE(detection.check());
    EXPECT_TRUE(detection.check()) << "once only, then it looks anew";
    EXPECT_FALSE(detection.check());
    statuses.clear();
    EXPECT_TRUE(detection.check());
}

TEST(CMSTSVideoDataProducerTest, HoldsOneFrame) {
    CMSTSVideoDataProducer producer;
    EXPECT_EQ(producer.getCameraId(), 1);
    EXPECT_EQ(producer.getDeviceId(), "");
    EXPECT_EQ(producer.produce(), 0);
    EXPECT_EQ(producer.frame().getDataLength(), 102'400);
    EXPECT_EQ(producer.frame().getData()[102'399], 'a');
}
