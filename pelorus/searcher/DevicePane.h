#pragma once

#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>

#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/User.h"
#include "pelorus/searcher/CheckedField.h"
#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// The chosen device and its network settings, which can be typed over, and the login for it.
class DevicePane : public QGroupBox {
    Q_OBJECT
public:
    explicit DevicePane(const SearcherToolConfigReader& config);

    void showDevice(const std::string& id, const std::string& ip);
    /// What the device has said, or taken.
    void showNetwork(const HostNetwork& network) { showNetwork(network, false); }
    /// What the configuration proposes, when the device's own settings are unknown.
    void showProposedNetwork() { showNetwork(proposed_, true); }
    /// The proposals that nobody has typed over, a line for each.
    QStringList getProposals() const;
    void clearDetailFields();

    /// False when something is missing or can't be read; the user has been told what.
    bool validateDetailFields();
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
