#pragma once
// Flashes and blows in front of a figure that attacks, by the names of "soldier_effect.xml". Their frames lie on the soldiers' sheet.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include "engine/base/weak.h"
#include <map>

struct EffectInfo {
    explicit EffectInfo(const Dictionary& record);
    static Vec2 getPos(const std::string& text);  // "12,-7"
    Vec2 offset(const std::string& direction, bool mirror) const;

    std::string effectAttack;  // of its frames: "%s" is the direction, "%d" the number
    float scale;
    Vec2 offsetL, offsetR, offsetT, offsetB, offsetTR, offsetTL, offsetBR, offsetBL;
};

class AttackEffectManager {
public:
    static AttackEffectManager* shared();
    // In place of the one that the node has, beside it in its parent. It goes when the node does. `direction`: N, NW, W, SW or S.
    void addAttackEffect(Node* node, const std::string& effectName, const std::string& direction, bool mirror);
    void removeAttackEffect(Node* node);

private:
    class Holder;
    AttackEffectManager();
    std::map<std::string, EffectInfo> m_effects;
    std::map<Node*, Holder*> m_holders;  // a holder takes itself out
};

// The downloaded copy of a file of the configuration, else the packaged one. Null when neither can be read.
class CCRapidXMLParser* readBattleFile(const std::string& name);
