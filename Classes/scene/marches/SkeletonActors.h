#pragma once
// Figures that know which animation shows what they do. All play one round in a fixed time, whatever the animation's length.
#include "Ext/GUI/VQSkeleton.h"

class FigureNode : public VQSkeletonNode {
public:
    static Size getSpinSize() { return {80, 80}; }

    // --- for features to come; nobody uses these yet
    const std::string& getSkeName() const { return skeName; }
    int getState() const { return state; }
    int getDirection() const { return direction; }
    float getloopOneTime() const { return trackEntry ? trackEntry->getEndTime() : 1.5f; }

protected:
    // Makes the figure when there is none yet; null when its files are missing.
    VQSkeletonAnimation* figure(const std::string& skeleton, const std::string& atlas);
    VQSkeletonAnimation* play(bool loop, float seconds, CallFunc* callback, int rounds);

    std::string skeName, animationName;
    int state = 0, direction = 0;
    CCSafeObject<TrackEntry> trackEntry;
};

// A soldier of a march on the world map. A tap shows its troops.
class MarchFigure : public FigureNode {
public:
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event* event) override;
    void onTouchMoved(Touch*, Event*) override {}
    void onTouchEnded(Touch* touch, Event* event) override;
    static int getExchangeDir(int direction);  // eight directions are drawn with five

    // Only knights shoot.
    virtual void onStartCityAttack() {}
    virtual void cityAttack(float) {}
    virtual void playAttackAnimation() {}

    // --- for features to come; nobody uses these yet
    virtual void onStopCityAttack() {}
    virtual bool clickOnHeiQiShi(const Vec2& /*worldPoint*/) { return false; }

protected:
    bool initFigure(const std::string& march, Node* area);
    virtual void showTroops();
    std::string marchId;
    CCSafeObject<Node> touchArea;  // null: its own box
};

class VQHeiqishiNode : public MarchFigure {
public:
    static VQHeiqishiNode* create(const std::string& marchId);
    VQSkeletonAnimation* setSpineState(const std::string& name, int state, int direction, bool loop, CallFunc* callback = nullptr,
                                       int rounds = 0);
    void setScale(float scale) override;  // a mirrored one stays so

    // Downloaded figures are used once their atlas is there.
    static std::string getJsonPath(const std::string& name);
    static std::string getAtlasPath();
    static bool isSkeExit(const std::string& name);

    void onStartCityAttack() override;  // three volleys
    void cityAttack(float) override;
    void playAttackAnimation() override;

    // --- for features to come; nobody uses these yet
    void onStopCityAttack() override;
    bool clickOnHeiQiShi(const Vec2& worldPoint) override;
    static bool isSkeTextureExit();
};

class QJArmyLeaderNode : public MarchFigure {
public:
    static QJArmyLeaderNode* create(const std::string& marchId);
    VQSkeletonAnimation* setSpineState(const std::string& name, const std::string& skin, int direction, bool loop,
                                       CallFunc* callback = nullptr, int rounds = 0);
    static std::string getJsonPath(const std::string& name) { return "Spine/World/" + name + ".json"; }
    static std::string getAtlasPath() { return "World/World_7.atlas"; }

    // --- for features to come; nobody uses these yet
    static bool isSkeExit(const std::string& name);
    static bool isSkeTextureExit();
};

class VQDailyActiveNode : public FigureNode {
public:
    static VQDailyActiveNode* create() { return createNode<VQDailyActiveNode>(); }
    VQSkeletonAnimation* setSpineState(const std::string& name, int state, bool loop, CallFunc* callback = nullptr, int rounds = 0);

protected:
    void animationStateEvent(int track, int rounds) override;  // runs the callback each time
};

// A unit in a battle: a skeleton for each direction, of which one is shown.
class VQSkNode : public VQSkeletonNode {
public:
    static VQSkNode* create();
    VQSkeletonAnimation* setSpineState(const std::string& name, const std::string& animationName, const std::string& directionName,
                                       bool loop, CallFunc* callback = nullptr, int rounds = 0);
    void playSkAnimation(const std::string& name, bool loop, CallFunc* callback = nullptr, int rounds = 0);
    void ShowSkByDirection(const std::string& direction);  // an unknown one changes nothing
    VQSkeletonAnimation* getSkNode(const std::string& direction) const;
    void setTimeScale(float scale);
    void hideAllNode();
    static std::string getJson(const std::string& name, const std::string& direction) {
        return "Spine/Battle/" + name + "_" + direction + ".json";
    }
    static std::string getAtlas(const std::string& name, const std::string& direction) {
        return "Battle/" + name + "_" + direction + ".atlas";
    }

private:
    std::map<std::string, CCSafeObject<VQSkeletonAnimation>> skeletonByDirection;
    std::string loadedName;
};
