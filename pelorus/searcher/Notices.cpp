#include "pelorus/searcher/Notices.h"

#include <QMessageBox>
#include <QPushButton>
#include <QToolTip>
#include <utility>

namespace pelorus {
namespace {

QMessageBox* makeBox(QWidget* about, const QString& text) {
    QWidget* window = about->window();
    auto* box = new QMessageBox(QMessageBox::NoIcon, window->windowTitle(), text, QMessageBox::NoButton, window);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    return box;
}

}  // namespace

void showMessage(QWidget* about, const QString& text) {
    QMessageBox* box = makeBox(about, text);
    box->addButton(QMessageBox::Ok);
    box->open();
}

void askQuestion(QWidget* about, const QString& text, const QString& yes, const QString& no,
                 std::function<void()> agreed) {
    QMessageBox* box = makeBox(about, text);
    const QPushButton* first = box->addButton(yes, QMessageBox::AcceptRole);
    QPushButton* second = box->addButton(no, QMessageBox::RejectRole);
    box->setDefaultButton(second);
    box->setEscapeButton(second);
    QObject::connect(first, &QPushButton::clicked, about, std::move(agreed));
    box->open();
}

void showHint(QWidget* control, const QString& text) {
    control->setFocus(Qt::OtherFocusReason);
    QToolTip::showText(control->mapToGlobal(control->rect().bottomLeft()), text, control);
}

}  // namespace pelorus
