#include "base/text/CharSet.h"

namespace quenor {

std::atomic<int> CharSet::m_nCharSetType{1};

void CharSet::setCharSet(int type) { m_nCharSetType = type; }
int CharSet::getCharSet() { return m_nCharSetType; }

}  // namespace quenor
