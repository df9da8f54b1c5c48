#pragma once

#include <QDialog>
#include <QLineEdit>

#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// Asks for the user name and password of a device.
class CUserInfoDlg : public QDialog {
    Q_OBJECT
public:
    CUserInfoDlg(QWidget* parent, const SearcherToolConfigReader& config);

    /// What is typed next is the password, unless the name is empty.
    void setUserName(const QString& name);
    void setPassword(const QString& password) { password_->setText(password); }
    QString getUserName() const { return userName_->text(); }
    QString getPassword() const { return password_->text(); }

    /// Stays open until both are given.
    void accept() override;

private:
    const SearcherToolConfigReader config_;
    QLineEdit* const userName_;
    QLineEdit* const password_;
};

}  // namespace pelorus
