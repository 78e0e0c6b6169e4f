// Who comes to a battle, when more heroes could than there are places: a tap on one takes him along, one on his place below leaves him.
#include "controller/heroes/QJHeroController.h"
#include "scene/stages/StageScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "stages.h"
#include "view/kit/kit.h"

class TDStageSelectCardCell : public LayoutCell<TDStageSelectCardCell> {
public:
    struct Card {
        TurretCard turret;
        bool isChosen = false;
    };
    bool init() override { return load("TDStageSelectCardCell"); }
    void setData(const Card& card) {
        const HeroInfo* hero = heroes().getHeroInfoById(card.turret.hero);
        icon(m_picNode, heroConfig(card.turret.hero).pic + "_small.png", 70);
        m_levelLab->setString(lang("stage_level", hero ? hero->heroLevel : 1));
        m_kindSpr->setSpriteFrame(CCLoadSprite::loadResource(fmt::format("td_kind_{}.png", card.turret.kind)));
        m_cardSunNum->setString(std::to_string(TowerBattle::kPrices[0]));
        m_selectNode->setVisible(card.isChosen);
        setName("select" + card.turret.hero);
    }

private:
    BIND_ALL(m_picNode, m_kindSpr, m_levelLab, m_cardSunNum, m_selectNode);
    CCSafeObject<Node> m_picNode, m_selectNode;
    CCSafeObject<Sprite> m_kindSpr;
    CCSafeObject<CCLabelVQ> m_levelLab, m_cardSunNum;
};

class TDStageCardGrooveCell : public CCAniNode, public LayoutView {
public:
    static TDStageCardGrooveCell* create() { return make<TDStageCardGrooveCell>(); }
    bool init() override { return load("TDStageCardGrooveCell"); }
    void show(const TurretCard* card) {
        m_cardSelectedNode->removeAllChildren();
        if (!card) return;
        TDStageSelectCardCell* cell = TDStageSelectCardCell::create();
        cell->setData({*card});
        m_cardSelectedNode->addChild(cell);
    }

private:
    BIND_ALL(m_cardSelectedNode, m_cardGrooveBg);
    CCSafeObject<Node> m_cardSelectedNode, m_cardGrooveBg;
};

class TDStageSelectCardView : public PopupBaseView {
public:
    static TDStageSelectCardView* create(const std::vector<TurretCard>& cards) { return make<TDStageSelectCardView>(cards); }
    using PopupBaseView::init;
    bool init(const std::vector<TurretCard>& cards) {
        for (const TurretCard& card : cards) m_cards.push_back({card});
        if (!load("TDStageSelectCardView", {common(36)})) return false;
        constexpr float kCardWidth = 96;
        constexpr int kColumns = 6;
        m_list.make(m_listNode, {kCardWidth, 152}, [this](int card) { showSelectedCard(card); }, {.columns = kColumns});
        for (int place = 0; place < TowerBattle::kMostTurrets; ++place) {
            TDStageCardGrooveCell* groove = m_grooves.emplace_back(TDStageCardGrooveCell::create());
            groove->setName(fmt::format("groove{}", place + 1));
            groove->setPosition(float(place) * (kCardWidth + 4) + 2, 0);
            m_cardGrooveNode->addChild(groove);
            TapArea::over(groove, [this, place] { removeSelectedCard(place); });
        }
        return true;
    }
    void onShown() override {
        showPlantInfo(0);
        refresh();
    }
    void onNewLogin() override { refresh(); }

protected:
    // Without a choice nobody fights.
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        StageScene* scene = StageScene::getInstance();
        if (!scene || !scene->battle()) return;
        if (!m_starts) return scene->exitFight();
        std::vector<TurretCard> cards;
        for (int card : m_chosen) cards.push_back(m_cards[card].turret);
        scene->battle()->start(std::move(cards));
    }

private:
    BIND_ALL(m_listNode, m_cardGrooveNode, m_plantIconNode, m_plantName, m_plantDesc, m_startGameBtn, onCloseClick, onClickClearSelectCard,
             onClickStartGame);

    void showPlantInfo(int card) {
        const TurretCard& turret = m_cards[card].turret;
        const HeroConfig& hero = heroConfig(turret.hero);
        icon(m_plantIconNode, hero.pic + "_small.png", 96);
        m_plantName->setString(lang("stage_turret_is", lang(hero.name), lang("stage_kind_" + std::to_string(turret.kind))));
        m_plantDesc->setString(lang("stage_kind_about_" + std::to_string(turret.kind)));
    }
    void showSelectedCard(int card) {
        showPlantInfo(card);
        if (m_cards[card].isChosen || m_chosen.size() >= m_grooves.size()) return;
        m_cards[card].isChosen = true;
        m_chosen.push_back(card);
        refresh();
    }
    void removeSelectedCard(int place) {
        if (place >= int(m_chosen.size())) return;
        m_cards[m_chosen[place]].isChosen = false;
        m_chosen.erase(m_chosen.begin() + place);
        refresh();
    }
    void refresh() {
        m_list.show(m_cards);
        for (size_t place = 0; place < m_grooves.size(); ++place)
            m_grooves[place]->show(place < m_chosen.size() ? &m_cards[m_chosen[place]].turret : nullptr);
        m_startGameBtn->setEnabled(!m_chosen.empty());
    }

    void onCloseClick() { closeSelf(); }
    void onClickClearSelectCard() {
        while (!m_chosen.empty()) removeSelectedCard(int(m_chosen.size()) - 1);
    }
    void onClickStartGame() {
        m_starts = true;
        closeSelf();
    }

    std::vector<TDStageSelectCardCell::Card> m_cards;  // the strongest first
    std::vector<int> m_chosen;                         // of them
    bool m_starts = false;
    ListOf<TDStageSelectCardCell> m_list;
    std::vector<CCSafeObject<TDStageCardGrooveCell>> m_grooves;
    CCSafeObject<Node> m_listNode, m_cardGrooveNode, m_plantIconNode;
    CCSafeObject<CCLabelVQ> m_plantName, m_plantDesc;
    CCSafeObject<ControlButton> m_startGameBtn;
};

PopupBaseView* openCardSelection(const std::vector<TurretCard>& cards) { return asDialog(TDStageSelectCardView::create(cards)); }
