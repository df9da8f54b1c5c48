#include <QApplication>
#include <QCommandLineParser>
#include <QIcon>

#include "pelorus/searcher/COstrevoDlg.h"

namespace pelorus {
namespace {

/// The program: reads its configuration and shows the window until that is closed.
class COstrevoApp : public QApplication {
public:
    COstrevoApp(int& argc, char** argv) : QApplication(argc, argv) {
        setApplicationName("pelorus");
        setApplicationVersion("1.0.0.9");
        setWindowIcon(QIcon(":/pelorus.png"));
    }

    int run() {
        QCommandLineParser parser;
        parser.setApplicationDescription("Finds devices on the network and changes their network settings.");
        parser.addHelpOption();
        parser.addVersionOption();
        parser.addOption({"config", "Reads this file in place of the installed SearcherToolConfig.ini.", "file"});
        parser.addOption({"search", "Starts the multicast search at once."});
        parser.addOption({"range", "Starts the search over a range of addresses at once.", "first-last"});
        parser.process(*this);

        COstrevoDlg window(parser.value("config"));
        window.show();
        const QStringList range = parser.value("range").split('-');
        if (parser.isSet("search") || range.size() == 2) window.startSearch(range.first(), range.last());
        return exec();
    }
};

}  // namespace
}  // namespace pelorus

int main(int argc, char** argv) { return pelorus::COstrevoApp(argc, argv).run(); }
