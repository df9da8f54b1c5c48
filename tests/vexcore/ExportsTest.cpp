#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace {

/// The symbols by which the library and others meet, readable: those that it offers or those that it asks for.
std::vector<std::string> symbols(const std::string& which) {
    std::vector<std::string> names;
    std::FILE* symbols = popen(("nm -DC --format=posix " + which + " '" VEXCORE_LIBRARY "'").c_str(), "r");
    char line[4096];
    while (symbols != nullptr && std::fgets(line, sizeof line, symbols) != nullptr) names.emplace_back(line);
    EXPECT_EQ(pclose(symbols), 0);
    return names;
}

/// Whether a symbol is that function or belongs to that class.
bool belongsTo(std::string symbol, const std::string& name) {
    for (const char* kind : {"typeinfo for ", "typeinfo name for ", "vtable for ", "VTT for "}) {
        if (symbol.starts_with(kind)) symbol.erase(0, std::string(kind).size());
    }
    return symbol.starts_with(name) && std::string(":([ ").find(symbol[name.size()]) != std::string::npos;
}

}  // namespace

TEST(Exports, AreWhatApplicationsMeet) {
    // Records are exported whole, of the other classes those that their header marks.
    std::vector<std::string> wanted = {
        "quenor::CharSet",         "quenor::DebugPrintSettings",   "quenor::DebugPrinter",
        "quenor::DomainXmlNode",   "quenor::ErrorInfoHelper",      "quenor::IPTool",
        "quenor::QNRuntimeError",  "quenor::ReferenceRecord",      "quenor::SafePointer<quenor::DomainXmlNode>",
        "quenor::Settings",        "quenor::pointeeName",          "quenor::reportSafePointer",
        "quenor::xmlNodeToString", "quenor::xmlStringToChildNode", "quenor::xmlStringToNode",
    };
    for (const auto& file : std::filesystem::directory_iterator(PUBLIC_HEADERS)) {
        std::ifstream header(file.path());
        std::string space = "vexcore::", word;
        while (header >> word) {
            if (word == "MPEG_TS") space = "vexcore::MPEG_TS::";
            if (word == "VEXCORE_API" && header >> word) wanted.push_back(space + word);
        }
    }
    for (const auto& file : std::filesystem::directory_iterator(PRODUCED_HEADERS)) {
        if (file.path().extension() == ".h") wanted.push_back("vexcore::" + file.path().stem().string());
    }
    ASSERT_GT(wanted.size(), 10u) << "no record is produced";
    const std::vector<std::string> exports = symbols("--defined-only");
    for (const std::string& symbol : exports) {
        EXPECT_TRUE(std::any_of(wanted.begin(), wanted.end(), [&](const auto& name) {
            return belongsTo(symbol, name);
        })) << symbol;
    }
    for (const std::string& name : wanted) {
        // Applications write them; the library holds no code of theirs.
        if (name.ends_with("Listener") || name == "vexcore::IDataResourceManager") continue;
        EXPECT_TRUE(std::any_of(exports.begin(), exports.end(), [&](const auto& s) { return belongsTo(s, name); }))
            << name << " is missing";
    }
}

TEST(Exports, LeaveAnApplicationItsOwnXmlLibrary) {
    // Names that the library offered or asked for would be shared with an application's other version.
    for (const std::string& symbol : symbols("")) EXPECT_EQ(symbol.find("pugi::"), std::string::npos) << symbol;
}
