#pragma once
// A missile type and how many the player holds.
#include "records/fillRecord.h"

class QJMissileInfo : public Ref {
public:
    std::string missileId;
    int num = 0;

    QJMissileInfo() = default;
    explicit QJMissileInfo(const Dictionary& dict) { setMissileInfo(dict); }
    void setMissileInfo(const Dictionary& dict);
};
