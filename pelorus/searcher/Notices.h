#pragma once

#include <QString>

class QWidget;

namespace pelorus {

/// A box with an OK button over the window that the widget is in, under that window's title. Returns at once.
void showMessage(QWidget* about, const QString& text);

/// Says beside a control what is wrong there, and moves the keyboard to it.
void showHint(QWidget* control, const QString& text);

}  // namespace pelorus
