/*
 * Drives the searcher's dialog offscreen the way a person would. An action looks a control up by
 * its visible text, sends it mouse or key events through QTest, and where needed lets the event
 * loop run until the dialog shows the result. The configuration is written to a temporary folder
 * before the dialog is created with that file's path. A lookup that finds nothing throws, while a
 * wait that runs out returns false, or an empty text for a message box.
 */
#include "tests/pelorus/searcher/Window.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QMessageBox>
#include <QTest>
#include <fstream>
#include <sstream>

#include "base/Settings.h"
#include "tests/TestFolder.h"

namespace pelorus {
namespace {

constexpr int waitMs = 20'000;

// QApplication keeps references to the argument count and array for as long as it lives, hence the
// statics. The platform has to be chosen before the application is constructed.
std::unique_ptr<QApplication> startQt() {
    static int count = 1;
    static char name[] = "window";
    static char* arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return std::make_unique<QApplication>(count, arguments);
}

// The sample file follows the CipherKey line directly, so whatever precedes its first section
// heading belongs to DEFAULT.
std::string sampleConfig(int language) {
    std::stringstream sample;
    sample << "[LANGUAGE]\nlanguage=" << language
           << "\n[DEFAULT]\nCipherKey=" << quenor::Settings::instance().passwordFieldKey << '\n'
           << std::ifstream(sampleConfigPath()).rdbuf();
    return sample.str();
}

// Hidden controls with the same text are passed over; among several visible ones the first that
// findChildren lists is taken.
template <class Control>
Control& visible(const QWidget& window, const QString& text) {
    for (Control* control : window.findChildren<Control*>()) {
        if (control->isVisible() && withoutKeys(control->text()) == text) return *control;
    }
    throw std::runtime_error("nothing visible says " + text.toStdString());
}

}  // namespace

std::string sampleConfigPath() { return testFolder() + "/../pelorus/searcher/config/SearcherToolConfig.ini"; }

Window::Window(int language) : Window(sampleConfig(language)) {}

// The application has to exist before any widget. The order of the members also destroys the
// dialog before the application, and the folder last.
Window::Window(const std::string& configuration) : application_(startQt()) {
    writeConfig(configuration);
    window_ = std::make_unique<COstrevoDlg>(QString::fromStdString(folder_ / "own.ini"));
    window_->show();
}

void Window::writeConfig(const std::string& text) const { std::ofstream(folder_ / "own.ini") << text; }

QPushButton& Window::button(const QString& text) { return visible<QPushButton>(*window_, text); }

// A buddy that is not a QLineEdit ends in std::bad_cast.
QLineEdit& Window::field(const QString& label) {
    return dynamic_cast<QLineEdit&>(*visible<QLabel>(*window_, label).buddy());
}

void Window::press(const QString& buttonText) { QTest::mouseClick(&button(buttonText), Qt::LeftButton); }

// Selecting everything first makes the typed text replace the old one instead of being added to
// it.
void Window::type(const QString& label, const QString& text) {
    field(label).setFocus();
    field(label).selectAll();
    QTest::keyClicks(&field(label), text);
}

QTableWidget& Window::devices() { return *window_->findChild<DeviceList*>(); }

bool Window::search(int count) {
    press("Start");
    return QTest::qWaitFor([&] { return devices().rowCount() >= count; }, waitMs);
}

QTableWidgetItem* Window::cell(const QString& deviceId) {
    const auto found = devices().findItems(deviceId, Qt::MatchExactly);
    if (found.isEmpty()) throw std::runtime_error("no row for " + deviceId.toStdString());
    return found.first();
}

QStringList Window::row(const QString& deviceId) {
    QStringList texts;
    const int number = cell(deviceId)->row();
    for (int column = 0; column < devices().columnCount(); ++column) texts << devices().item(number, column)->text();
    return texts;
}

// Mouse events of an item view go to its viewport, and visualItemRect is in the viewport's
// coordinates.
void Window::clickDevice(const QString& deviceId) {
    const QPoint place = devices().visualItemRect(cell(deviceId)).center();
    QTest::mouseClick(devices().viewport(), Qt::LeftButton, {}, place);
}

bool Window::waitUntilIdle() {
    return QTest::qWaitFor([&] { return !isBusy(); }, waitMs);
}

// The wait checks its condition at once, so the click itself has to make the window busy before it
// returns.
bool Window::readDevice(const QString& deviceId) {
    clickDevice(deviceId);
    return waitUntilIdle();
}

QString Window::answerMessage(const QString& buttonText) {
    const auto findBox = [] { return qobject_cast<QMessageBox*>(QApplication::activeModalWidget()); };
    if (!QTest::qWaitFor([&] { return findBox() != nullptr; }, waitMs)) return "";
    QMessageBox* box = findBox();
    // Taken before the box is closed, since the pointer may not outlive that.
    const QString text = box->text();
    EXPECT_EQ(box->windowTitle(), window_->windowTitle());
    // Without a button's name the Return key presses the default button.
    if (buttonText.isEmpty()) {
        QTest::keyClick(box, Qt::Key_Return);
    } else {
        QTest::mouseClick(&visible<QPushButton>(*box, buttonText), Qt::LeftButton);
    }
    return text;
}

}  // namespace pelorus
