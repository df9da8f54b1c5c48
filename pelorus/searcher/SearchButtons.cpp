#include "pelorus/searcher/SearchButtons.h"

#include <QHBoxLayout>

namespace pelorus {

SearchButtons::SearchButtons()
    : start_(new QPushButton("&Start")), stop_(new QPushButton("S&top")), progress_(new QProgressBar) {
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(start_);
    layout->addWidget(stop_);
    layout->addWidget(progress_, 1);
    QSizePolicy keepsItsPlace = progress_->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    progress_->setSizePolicy(keepsItsPlace);
    progress_->setTextVisible(false);
    for (QPushButton* button : {start_, stop_}) button->setAutoDefault(true);  // so that Enter presses it
    connect(start_, &QPushButton::clicked, this, &SearchButtons::startClicked);
    connect(stop_, &QPushButton::clicked, this, &SearchButtons::stopClicked);
    setSearching(false);
}

void SearchButtons::setSearching(bool searching) {
    QPushButton* const next = searching ? stop_ : start_;
    const bool hadFocus = start_->hasFocus() || stop_->hasFocus();
    next->setEnabled(true);
    if (hadFocus) next->setFocus();
    (searching ? start_ : stop_)->setEnabled(false);
    progress_->setVisible(searching);
    progress_->setRange(0, 0);
}

void SearchButtons::setProgress(double part) {
    progress_->setRange(0, 1000);
    progress_->setValue(int(part * 1000));
}

}  // namespace pelorus
