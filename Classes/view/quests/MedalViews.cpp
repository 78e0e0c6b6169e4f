// Medals on their shelves: those of the player, who picks the one that he wears, or another lord's.
#include "Ext/GUI/ParticleController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "achievements.h"
#include "controller/quests/AchievementController.h"
#include "questStars.h"
#include "records/data.h"
#include "view/kit/kit.h"

enum class MedalsOf { player, other };

class MedalCell : public LayoutCell<MedalCell> {
public:
    bool init() override { return load("MedalCell"); }
    void setData(const std::string& id, MedalsOf whose, const std::string& chosen) {
        m_medal = (whose == MedalsOf::player ? achievements().myMedals : achievements().otherMedals)[id];
        m_rectSp->setVisible(id == chosen);
        m_medalIcon->setSpriteFrame(CCLoadSprite::loadResource(CCLoadSprite::getSF(m_medal.iconMain) ? m_medal.iconMain : "medal_1.png"));
        CCCommonUtils::setSpriteGray(m_medalIcon, !m_medal.owned);
        m_nameTTF->setString(m_medal.owned ? m_medal.getName() : lang("137406"));
        const bool counts = m_medal.level > kStars;
        m_starNode->setVisible(!counts);
        m_speStarNode->setVisible(counts);
        m_speStarTTF->setString(written::times(m_medal.level));
        showStars(m_starNode, m_medal.owned ? m_medal.level : 0);
        showGlow(id);
    }

private:
    BIND_ALL(m_medalIcon, m_nameTTF, m_starNode, m_speStarNode, m_speStarTTF, m_glowNode, m_rectSp);

    void showGlow(const std::string& id) {
        m_glowNode->removeAllChildren();
        if (!m_medal.owned) return;
        int number = 0;
        for (const auto& colours : achievements().getMedalIconColor(id)) {
            auto* glow = ParticleController::createParticle("Achievement_" + std::to_string(++number));
            if (!glow) continue;
            glow->setStartColor({colours[0], colours[1], colours[2], colours[3]});
            glow->setEndColor({colours[4], colours[5], colours[6], colours[7]});
            glow->setScale(1.3f);
            m_glowNode->addChild(glow);
        }
    }

    MedalInfo m_medal;
    CCSafeObject<Sprite> m_medalIcon;
    CCSafeObject<Node> m_starNode, m_speStarNode, m_glowNode, m_rectSp;
    CCSafeObject<CCLabelVQ> m_nameTTF, m_speStarTTF;
};

class MedalNewNode : public Node, public LayoutView {
public:
    static MedalNewNode* create(MedalsOf whose, Size size) { return make<MedalNewNode>(whose, size); }
    using Node::init;
    bool init(MedalsOf whose, Size size) {
        if (!load("MedalNewNode")) return false;
        m_whose = whose;
        m_rdMsgLabel->setPositionY(m_rdMsgLabel->getPositionY() + size.height - getContentSize().height);
        m_listNode->setContentSize({m_listNode->getContentSize().width, size.height - 50});
        m_list.make(m_listNode, {208, 220}, [this](int place) { choose(m_ids.at(place)); }, {.columns = 3});
        m_rdMsgLabel->setString(lang("137405"));
        return true;
    }
    void onEnter() override {
        Node::onEnter();
        m_ids = m_whose == MedalsOf::player ? achievements().getMyMedalInfo() : achievements().getOtherMedalInfo();
        m_chosen = m_whose == MedalsOf::player ? data().medal : "";
        refresh();
    }
    void onExit() override {  // the choice is told once, when he leaves
        if (m_whose == MedalsOf::player && m_chosen != data().medal) achievements().changePlayerMedalId(m_chosen);
        Node::onExit();
    }

private:
    BIND_ALL(m_rdMsgLabel, m_listNode);

    void refresh() {
        m_list.show(int(m_ids.size()), [this](MedalCell* cell, int place) { cell->setData(m_ids[place], m_whose, m_chosen); });
    }

    void choose(const std::string& id) {
        const bool isOwn = m_whose == MedalsOf::player;
        const MedalInfo& medal = (isOwn ? achievements().myMedals : achievements().otherMedals)[id];
        if (isOwn && medal.owned) {
            m_chosen = id;
            refresh();
            return toast("137407", medal.getName());
        }
        toast("137408", lang(CCCommonUtils::getPropById(medal.achievement, "type")));
    }

    MedalsOf m_whose = MedalsOf::player;
    std::vector<std::string> m_ids;
    std::string m_chosen;
    CCSafeObject<CCLabelVQ> m_rdMsgLabel;
    CCSafeObject<Node> m_listNode;
    ListOf<MedalCell> m_list;
};

class MedalNewView : public PopupBaseView {
public:
    static MedalNewView* create(MedalsOf whose) { return make<MedalNewView>(whose); }
    using PopupBaseView::init;
    bool init(MedalsOf whose) {
        if (!load("MedalNewView")) return false;
        m_listNode->addChild(MedalNewNode::create(whose, m_listNode->getContentSize()));
        return true;
    }
    void onShown() override { setTitleName(lang("137402")); }

private:
    BIND_ALL(m_listNode);
    CCSafeObject<Node> m_listNode;
};

PopupBaseView* openMedals() { return asPanel(MedalNewView::create(MedalsOf::player)); }
PopupBaseView* openMedalWall(const Array* medals) {
    achievements().getOtherMedalInfo(medals);
    return asPanel(MedalNewView::create(MedalsOf::other));
}
