#include "pelorus/searcher/Notices.h"

#include <QMessageBox>
#include <QToolTip>

namespace pelorus {

void showMessage(QWidget* about, const QString& text) {
    QWidget* window = about->window();
    auto* box = new QMessageBox(QMessageBox::NoIcon, window->windowTitle(), text, QMessageBox::Ok, window);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void showHint(QWidget* control, const QString& text) {
    control->setFocus(Qt::OtherFocusReason);
    QToolTip::showText(control->mapToGlobal(control->rect().bottomLeft()), text, control);
}

}  // namespace pelorus
