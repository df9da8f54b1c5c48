#include <gtest/gtest.h>

#include "vexcore/CashRegistersParam.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

TEST(CashRegistersParam, HasASerialPortOnlyWhereItIsPluggedIntoOne) {
    const std::string begin =
        "<CashRegistersParam EnableFlag=\"false\" OSDTopX=\"0\" OSDTopY=\"0\" OSDLanguage=\"1\" Model=\"1\">\n"
        "\t<CameraList>\n"
        "\t\t<CameraId CameraId=\"3\" />\n"
        "\t\t<CameraId CameraId=\"1\" />\n"
        "\t</CameraList>\n";
    const std::string serial =
        begin +
        "\t<ExternInterface InterfaceType=\"1\">\n"
        "\t\t<RS485Device ComId=\"2\" ComName=\"\" BaudRate=\"9600\" DataBits=\"8\" StopBits=\"0\" Parity=\"0\" "
        "FlowControl=\"1\" />\n"
        "\t</ExternInterface>\n"
        "</CashRegistersParam>\n";
    const std::string other = begin + "\t<ExternInterface InterfaceType=\"2\" />\n</CashRegistersParam>\n";

    RS485Device port;
    port.setComId(2);
    ExternInterface plug;
    plug.setRS485Device(port);
    CashRegistersParam param;
    param.setOSDCameraList({3, 1});
    param.setExternInterface(plug);
    EXPECT_EQ(createXmlString(param), serial);
    CashRegistersParam read;
    EXPECT_TRUE(parseXmlString(serial, read));
    EXPECT_EQ(read, param);

    plug.setInterfaceType(2);
    param.setExternInterface(plug);
    EXPECT_EQ(createXmlString(param), other);
    EXPECT_TRUE(parseXmlString(other, read));
    EXPECT_EQ(read.getExternInterface().getInterfaceType(), 2);
}

}  // namespace
}  // namespace vexcore
