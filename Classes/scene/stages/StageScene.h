#pragma once
// Where the last line fights: over the map of a chapter, or in a scene of its own. A battle lies over all else that is there.
#include "engine/scene/scene.h"

class TDDozizedoScene;
struct StageConfig;

class StageScene : public Layer {
public:
    StageScene();
    ~StageScene() override;
    static StageScene* getInstance();  // null: another scene is shown

    TDDozizedoScene* battle() const { return m_battle; }  // null: there is none
    virtual void exitFight() = 0;
    void pauseBattle();  // and asks whether to leave

protected:
    bool beginBattle(const StageConfig& stage);

    bool m_isCovered = false;  // by clouds
    CCSafeObject<TDDozizedoScene> m_battle;
};
