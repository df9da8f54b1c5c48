#pragma once

#include <QTabWidget>
#include <QTimer>

#include "pelorus/searcher/ActiveSearch2.h"
#include "pelorus/searcher/DeviceList.h"
#include "pelorus/searcher/DevicePane.h"
#include "pelorus/searcher/MuticastSearch1.h"
#include "pelorus/searcher/UiText.h"
#include "pelorus/searcher/engine/ExampleDeviceInfoListener.h"
#include "pelorus/searcher/engine/NetworkSettings.h"

namespace pelorus {

/// The program's window: the two searches, the devices that they have found, and the settings of the chosen one.
class COstrevoDlg : public QWidget {
    Q_OBJECT
public:
    /// With this configuration in place of the installed one.
    explicit COstrevoDlg(const QString& configPath = {});
    ~COstrevoDlg() override;

    /// Searches through the multicast group, or over a range of addresses when a last one is given.
    void startSearch(const QString& first = {}, const QString& last = {});

private:
    using Outcome = NetworkSettings::Outcome;

    void layOut();
    void showLogo();
    void switchTab();
    void fitTabs();
    void clearAll();

    void onDeviceMessage();
    void selectDevice();
    void readDevice(int row);
    void readMarked() { readDevice(devices_->selectedRow()); }
    void askUserInfo();
    void showDeviceNetwork(const Outcome& outcome);
    void motify();
    QStringList findDoubts() const;
    NetworkSettings::Access accessToDevice();
    void change();
    void showChange(const Outcome& outcome);
    void tryAgain();

    /// Begins a job. What it returns calls the handler in the window's thread, unless the job has been given up by
    /// then.
    NetworkSettings::Done begin(void (COstrevoDlg::*handler)(const Outcome&));
    void cancelReading();
    void setBusy(bool busy);
    void showStep();
    void showCount();
    void showFailure(const QString& reason, const QString& advice = {});
    /// What the pane says while nothing goes on.
    QString idleNote() const;

    QString text(const std::string& key, const QStringList& values = {}) const { return uiText(config_, key, values); }
    QString explain(const std::string& hint, int result = 0) const;
    QString configPath() const;
    void takeCipherKey(const SearcherToolConfigReader& config);

    const QString chosenConfig_;
    const SearcherToolConfigReader config_;
    ExampleDeviceInfoListener listener_;
    NetworkSettings settings_;
    int job_ = 0;
    bool changing_ = false;
    void (COstrevoDlg::*refused_)() = nullptr;  // what a wrong login has prevented
    QTimer steps_;
    QWidget* focusBefore_ = nullptr;  // while a job is on, and where it went because its control was disabled
    QWidget* focusMeanwhile_ = nullptr;

    QTabWidget* const tabs_;
    MuticastSearch1* const muticast_;
    ActiveSearch2* const active_;
    DeviceList* const devices_;
    QPushButton* const clearAll_;
    QLabel* const count_;
    QLabel* const logo_;
    DevicePane* const pane_;
};

}  // namespace pelorus
