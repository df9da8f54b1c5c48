#pragma once

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <memory>
#include <string>

#include "pelorus/searcher/COstrevoDlg.h"
#include "tests/TempFolder.h"

namespace pelorus {

/// The program's window without a display, used as a person would: by the texts beside and on its controls.
class Window {
public:
    /// With the installed configuration in that language, and the devices' present key in it.
    explicit Window(int language = 1);
    /// With this configuration.
    explicit Window(const std::string& configuration);

    /// Writes another one in its place.
    void writeConfig(const std::string& text) const;

    COstrevoDlg& widget() { return *window_; }
    /// Closes the window and ends everything that it does.
    void close() { window_.reset(); }

    /// Those that are visible; the "&" of a text doesn't count.
    QPushButton& button(const QString& text);
    QLineEdit& field(const QString& label);
    void press(const QString& buttonText);
    void type(const QString& label, const QString& text);

    QTableWidget& devices();
    /// Starts the search that is shown and waits for that many devices.
    bool search(int count);
    /// The texts of a device's row.
    QStringList row(const QString& deviceId);
    void clickDevice(const QString& deviceId);
    /// As the arrow keys do.
    void markDevice(const QString& deviceId) { devices().selectRow(cell(deviceId)->row()); }

    bool isBusy() { return !button("Motify").isEnabled(); }
    bool waitUntilIdle();
    /// Clicks on a device and waits for what the window has to say of it.
    bool readDevice(const QString& deviceId);
    /// The text of the next message box, which is then closed; empty when none appears.
    QString takeMessage() { return answerMessage(""); }
    /// The text of the next message box, which a click on this button closes.
    QString answerMessage(const QString& buttonText);

private:
    QTableWidgetItem* cell(const QString& deviceId);

    const TempFolder folder_;
    const std::unique_ptr<QApplication> application_;
    std::unique_ptr<COstrevoDlg> window_;
};

std::string sampleConfigPath();

}  // namespace pelorus
