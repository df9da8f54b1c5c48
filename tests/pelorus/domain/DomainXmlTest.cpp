#include "pelorus/domain/DomainXml.h"

#include <gtest/gtest.h>

#include "pelorus/messages/DevicePortMappingParam.h"
#include "pelorus/messages/EtAdapterType.h"

namespace pelorus {
namespace {

TEST(DomainXmlTest, WritesAndReadsAMessageAsText) {
    const auto param =
        DevicePortMappingParam().setMapMode(2).setPortMappingList({PortMapping().setPortName("web").setOutPort(8080)});
    std::string text;
    ASSERT_TRUE(DevicePortMappingParamXml().createXmlString(param, text));
    EXPECT_EQ(text,
              "<DevicePortMappingParam EnableFlag=\"false\" MapMode=\"2\">\n"
              "\t<PortMappingList>\n"
              "\t\t<PortMapping PortName=\"web\" OutPort=\"8080\" OutPortIP=\"0.0.0.0\" WorkingFlag=\"false\" />\n"
              "\t</PortMappingList>\n"
              "</DevicePortMappingParam>\n");
    DevicePortMappingParam read;
    EXPECT_TRUE(DevicePortMappingParamXml().parseXmlString("<Other />" + text, read));
    EXPECT_EQ(read, param);
    for (const char* other : {"", "<PortMapping />", "<DevicePortMappingParam />", "<DevicePortMappingParam"}) {
        EXPECT_FALSE(DevicePortMappingParamXml().parseXmlString(other, read)) << other;
        EXPECT_EQ(read, param);
    }
    ASSERT_TRUE(EtAdapterTypeXml().createXmlString(EtAdapterType(3), text));
    EXPECT_TRUE(text.starts_with("<EtAdapterType ")) << "the class names it, not the wire: " << text;
}

}  // namespace
}  // namespace pelorus
