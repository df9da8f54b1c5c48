// A body with 1,000 host networks, written and read, beside TinyXML printing and parsing the same text without
// messages.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <tinyxml.h>

#include <string>

#include "base/xml/XmlDocument.h"
#include "pelorus/domain/DomainContainer.h"
#include "pelorus/domain/DomainElement.h"
#include "pelorus/messages/HostNetwork.h"

using namespace pelorus;

namespace {

DomainVectorContainer<HostNetwork> hostNetworks() {
    std::vector<HostNetwork> items;
    for (int i = 0; i < 1000; ++i) {
        items.push_back(HostNetwork()
                            .setNetId(i)
                            .setWorkingType(1)
                            .setDHCP(i % 2 == 0)
                            .setLocalIp("192.168.10." + std::to_string(i % 250))
                            .setLocalSubnetMask("255.255.255.0")
                            .setGateway("192.168.10.1")
                            .setPrimaryDNSIp("192.168.10.2")
                            .setSpareDNSIp("192.168.10.3")
                            .setIPProtoVer(1));
    }
    return DomainVectorContainer<HostNetwork>(std::move(items));
}

std::string written(const BaseDomain& domain) {
    quenor::XmlTextWriter out;
    out.open("Parameters");
    out.open("HostNetworkList");
    domainToXmlNode(domain, out);
    out.close();
    out.close();
    return out.text();
}

void messages(benchmark::State& state) {
    const auto list = hostNetworks();
    for (auto _ : state) {
        const std::string text = written(list);
        quenor::XmlDocument document;
        DomainVectorContainer<HostNetwork> read;
        if (!document.parse(text) || !xmlNodeToDomain(document.root().firstChild(), read) ||
            read.getItems().size() != 1000) {
            state.SkipWithError("not read back");
        }
    }
}

void tinyXmlAlone(benchmark::State& state) {
    const std::string text = written(hostNetworks());
    for (auto _ : state) {
        TiXmlDocument document;
        document.Parse(text.c_str(), nullptr, TIXML_ENCODING_UTF8);
        TiXmlPrinter printer;
        printer.SetIndent("\t");
        document.Accept(&printer);
        benchmark::DoNotOptimize(printer.Str().size());
    }
}

BENCHMARK(messages)->Unit(benchmark::kMillisecond)->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(tinyXmlAlone)->Unit(benchmark::kMillisecond)->Repetitions(5)->ReportAggregatesOnly();

}  // namespace

int main(int argc, char** argv) {
    // Both sides keep their memory between rounds, as a program at work does; otherwise the measure is how often the
    // system takes it back.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
