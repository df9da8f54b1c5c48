#pragma once

#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>

#include "pelorus/messages/User.h"
#include "pelorus/searcher/CheckedField.h"
#include "pelorus/searcher/engine/ChosenDevice.h"
#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// The chosen device and its network settings, which can be typed over, and the login for it.
class DevicePane : public QGroupBox {
    Q_OBJECT
public:
    explicit DevicePane(const SearcherToolConfigReader& config);

    /// Shows a device, or none, in place of the one before. What has been typed for that one is gone.
    void showDevice(const ChosenDevice& device);
    const ChosenDevice& getDevice() const { return device_; }
    /// What the configuration proposes, when the device's own settings can't be read.
    void showProposedNetwork() { showNetwork(proposed_, true); }
    /// The proposals that nobody has typed over, a line for each.
    QStringList getProposals() const;

    /// False when something is missing or can't be read; the user has been told what.
    bool validateDetailFields();
    /// The device's settings with what has been typed over them.
    HostNetwork fillHostNetworkFromPane() const;

    User getAccount() const;
    void setAccount(const User& account);
    /// What is typed next is another password, or another address for the device.
    void askPassword() { ask(password_); }
    void askAddress() { ask(deviceIp_); }

    /// While it is busy nothing can be typed.
    void setBusy(bool busy);
    /// A line about what is going on or has failed.
    void setNote(const QString& text) { note_->setText(text); }

signals:
    void motifyClicked();
    /// Enter behind the user name or the password.
    void accountEntered();

private:
    struct Needed {
        CheckedField* field;
        QString missing;  // what to say when it is empty
    };

    void showNetwork(const HostNetwork& network, bool isProposal);
    void layOut(const SearcherToolConfigReader& config);
    void chooseFixedAddress(bool fixed);
    static void ask(QLineEdit* field);

    const SearcherToolConfigReader config_;
    const HostNetwork proposed_;
    ChosenDevice device_;

    QWidget* const fields_;
    QLineEdit* const deviceId_;
    QRadioButton* const automatic_;
    QRadioButton* const fixed_;
    CheckedField* const deviceIp_;
    CheckedField* const subnetMask_;
    CheckedField* const gateway_;
    CheckedField* const preferredDns_;
    CheckedField* const alternateDns_;
    QLineEdit* const userName_;
    QLineEdit* const password_;
    QPushButton* const motify_;
    QProgressBar* const busy_;
    QLabel* const note_;
    const QList<Needed> needed_;
};

}  // namespace pelorus
