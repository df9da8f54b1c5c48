#include "pelorus/searcher/UiText.h"

#include <QRegularExpression>

namespace pelorus {

QString uiText(const SearcherToolConfigReader& config, const std::string& key, const QStringList& values) {
    QString text = QString::fromStdString(config.readUIText(key));
    for (int number = 0; number < values.size(); ++number) text.replace(QString("%%1").arg(number + 1), values[number]);
    return text;
}

// Chinese texts have the whole key in brackets behind them.
QString withoutKeys(QString text) { return text.remove(QRegularExpression("\\(&.\\)")).remove('&'); }

}  // namespace pelorus
