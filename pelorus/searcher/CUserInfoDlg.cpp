#include "pelorus/searcher/CUserInfoDlg.h"

#include <QFormLayout>
#include <QMessageBox>
#include <QPushButton>

namespace pelorus {

CUserInfoDlg::CUserInfoDlg(QWidget* parent) : QDialog(parent), userName_(new QLineEdit), password_(new QLineEdit) {
    setWindowTitle("Dialog");
    password_->setEchoMode(QLineEdit::Password);
    auto* ok = new QPushButton("&OK");
    connect(ok, &QPushButton::clicked, this, &CUserInfoDlg::accept);
    auto* layout = new QFormLayout(this);
    layout->addRow("&UserName:", userName_);
    layout->addRow("&Password:", password_);
    layout->addRow("", ok);
}

void CUserInfoDlg::setUserName(const QString& name) {
    userName_->setText(name);
    (name.isEmpty() ? userName_ : password_)->setFocus();
}

void CUserInfoDlg::accept() {
    for (QLineEdit* field : {userName_, password_}) {
        if (!field->text().isEmpty()) continue;
        QMessageBox::information(this, "UserInfo", "test");
        return field->setFocus();
    }
    QDialog::accept();
}

}  // namespace pelorus
