// Reading and printing XML through a DomainXmlNode, beside TinyXML alone on the same text.
#include <benchmark/benchmark.h>
#include <tinyxml.h>

#include <string>

#include "base/xml/DomainXmlNode.h"

using namespace quenor;

namespace {

std::string text() {
    std::string text = "<Parameters>\n\t<HostNetworkList>\n";
    for (int i = 0; i < 1000; ++i) {
        text += "\t\t<HostNetwork NetId=\"" + std::to_string(i) +
                "\" DHCP=\"true\" LocalIp=\"192.168.10.7\" LocalSubnetMask=\"255.255.255.0\" Gateway=\"192.168.10.1\" "
                "PrimaryDNSIp=\"192.168.10.2\" IPProtoVer=\"1\" />\n";
    }
    return text + "\t</HostNetworkList>\n</Parameters>\n";
}

void readNode(benchmark::State& state) {
    const std::string source = text();
    for (auto turn : state) {
        SafePointer<DomainXmlNode> node;
        if (!xmlStringToNode(source, node)) state.SkipWithError("not read");
    }
}

void readTinyXml(benchmark::State& state) {
    const std::string source = text();
    for (auto turn : state) {
        TiXmlDocument document;
        document.Parse(source.c_str(), nullptr, TIXML_ENCODING_UTF8);
        if (document.Error()) state.SkipWithError("not read");
    }
}

void printNode(benchmark::State& state) {
    const std::string source = text();
    SafePointer<DomainXmlNode> node;
    xmlStringToNode(source, node);
    std::string printed;
    for (auto turn : state) xmlNodeToString(node, printed);
    if (printed != source) state.SkipWithError("printed otherwise");
}

void printTinyXml(benchmark::State& state) {
    TiXmlDocument document;
    document.Parse(text().c_str(), nullptr, TIXML_ENCODING_UTF8);
    for (auto turn : state) {
        TiXmlPrinter printer;
        printer.SetIndent("\t");
        document.Accept(&printer);
        benchmark::DoNotOptimize(std::string(printer.Str()));
    }
}

BENCHMARK(readNode)->Unit(benchmark::kMicrosecond);
BENCHMARK(readTinyXml)->Unit(benchmark::kMicrosecond);
BENCHMARK(printNode)->Unit(benchmark::kMicrosecond);
BENCHMARK(printTinyXml)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
