#pragma once
// A game master's switch that makes his marches demo battles. Its node has the area for the finger as child 1, the mark as child 2.
#include "engine/fwd.h"

class GmController {
public:
    static GmController* getInstance();
    bool getDemoBattle() const;
    void setDemoBattle(Node* node, bool visible, bool demo);  // hides it from all others

    // --- for features to come; nobody uses these yet
    static bool onDemoBattleTouch(Node* node, Touch* touch);

private:
    bool m_demoBattle = false;
};
inline GmController& gameMaster() { return *GmController::getInstance(); }
