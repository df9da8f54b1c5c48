#pragma once

#include <QProgressBar>
#include <QPushButton>

namespace pelorus {

/// The row "Start" and "Stop" of a search page, with a bar that moves while the search runs.
class SearchButtons : public QWidget {
    Q_OBJECT
public:
    SearchButtons();

    void setSearching(bool searching);
    /// Without a known end the bar only moves.
    void setProgress(double part);

signals:
    void startClicked();
    void stopClicked();

private:
    QPushButton* const start_;
    QPushButton* const stop_;
    QProgressBar* const progress_;
};

}  // namespace pelorus
