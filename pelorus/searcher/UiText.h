#pragma once

#include <QString>
#include <QStringList>
#include <string>

#include "pelorus/searcher/engine/SearcherToolConfigReader.h"

namespace pelorus {

/// A text of the configuration, in which the values take the places of "%1", "%2" and so on.
QString uiText(const SearcherToolConfigReader& config, const std::string& key, const QStringList& values = {});

/// A text as it is seen, without the marks of its keys.
QString withoutKeys(QString text);

}  // namespace pelorus
