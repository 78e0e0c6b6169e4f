#include "QJMissileInfo.h"

constexpr Field<QJMissileInfo> missileFields[] = {{"id", &QJMissileInfo::missileId}, {"count", &QJMissileInfo::num}};
void QJMissileInfo::setMissileInfo(const Dictionary& dict) { fillRecord(*this, missileFields, dict); }
