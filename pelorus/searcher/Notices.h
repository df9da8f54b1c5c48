#pragma once

#include <QString>
#include <functional>

class QWidget;

namespace pelorus {

/// A box with an OK button over the window that the widget is in, under that window's title. Returns at once.
void showMessage(QWidget* about, const QString& text);

/// Asks with two buttons. Calls back when the first one has been pressed; Enter presses the second.
void askQuestion(QWidget* about, const QString& text, const QString& yes, const QString& no,
                 std::function<void()> agreed);

/// Says beside a control what is wrong there, and moves the keyboard to it.
void showHint(QWidget* control, const QString& text);

}  // namespace pelorus
