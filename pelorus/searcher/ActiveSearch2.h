#pragma once

#include <QTimer>
#include <QWidget>

#include "pelorus/searcher/CheckedField.h"
#include "pelorus/searcher/ListCtrlEx.h"
#include "pelorus/searcher/SearchButtons.h"
#include "pelorus/searcher/engine/CMSDeviceSearcherEx.h"
#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// The page that asks every address of some ranges.
class ActiveSearch2 : public QWidget {
    Q_OBJECT
public:
    /// The listener must live until stop().
    ActiveSearch2(IDeviceSearcherListener& listener, const SearcherToolConfigReader& config);

    /// Fills in a range and adds it.
    void addRange(const QString& begin, const QString& end);
    void start();
    void stop();
    void clearRanges() { ranges_->setRowCount(0); }

signals:
    void startFailed();

private:
    void layOut();
    void add();
    bool checkPort();
    void deleteSelected();
    void setSearching(bool searching);
    void showProgress();
    int findRange(const QString& begin, const QString& end) const;

    const SearcherToolConfigReader config_;
    CMSDeviceSearcherEx searcher_;
    QTimer progress_;

    CheckedField* const begin_;
    CheckedField* const end_;
    CheckedField* const port_;
    QPushButton* const add_;
    QPushButton* const delete_;
    QPushButton* const clear_;
    ListCtrlEx* const ranges_;
    SearchButtons* const buttons_;
};

}  // namespace pelorus
