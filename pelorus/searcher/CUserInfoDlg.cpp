#include "pelorus/searcher/CUserInfoDlg.h"

#include <QFormLayout>
#include <QMessageBox>
#include <QPushButton>
#include <utility>

#include "pelorus/searcher/UiText.h"

namespace pelorus {

CUserInfoDlg::CUserInfoDlg(QWidget* parent, const SearcherToolConfigReader& config)
    : QDialog(parent), config_(config), userName_(new QLineEdit), password_(new QLineEdit) {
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
    for (const auto& [field, missing] : {std::pair(userName_, "msg_UserNameNull"), {password_, "msg_PasswordNull"}}) {
        if (!field->text().isEmpty()) continue;
        QMessageBox::information(this, "UserInfo", uiText(config_, missing));
        return field->setFocus();
    }
    QDialog::accept();
}

}  // namespace pelorus
