// Where a hero's parts, shards and EXP items come from.
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldMap.h"
#include "heroParts.h"
#include "records/data.h"
#include "scene/stages/TDStageSelectScene.h"
#include "view/equipment/equipment.h"
#include "view/payment/paymentWindows.h"
#include "view/stages/defence.h"
#include "view/store/store.h"
#include "view/world/world.h"

namespace {
struct Source {
    enum Kind { kPurchase = 0, kWorld = 1, kHordes = 2, kPacks = 3, kDefence = 4, kStage };  // 1 to 4: as "worldDrop" counts them
    int kind = kPurchase, value = 0;  // of packs: the one to show; of stages likewise
};

struct SourceLook {
    int kind;
    const char *picture, *name;
};
constexpr SourceLook looks[] = {
    {Source::kPurchase, "ui_gold.png", "192076"},
    {Source::kWorld, "hud_world.png", "105601"},
    {Source::kHordes, "hud_world.png", "105601"},
    {Source::kPacks, "libao_kai_new.png", "190984"},
    {Source::kDefence, "zombieattack_icon.png", "191008"},
    {Source::kStage, "star.png", "190900"},
};

std::vector<Source> sourcesOf(const ToolInfo& item) {
    std::vector<Source> sources;
    if (item.price > 0 || !item.sales.empty()) sources.push_back({Source::kPurchase, item.itemId});
    for (const std::string& entry : CCCommonUtils::splitString(CCCommonUtils::getPropById(std::to_string(item.itemId), "worldDrop"), "|")) {
        const auto fields = CCCommonUtils::splitString(entry, ";");
        const int kind = fields.empty() ? 0 : toInt(fields[0]);
        if (kind >= Source::kWorld && kind <= Source::kDefence) sources.push_back({kind, fields.size() == 2 ? toInt(fields[1]) : 0});
    }
    if (const int stage = stages().stageWith(item.itemId)) sources.push_back({Source::kStage, stage});
    return sources;
}

void openPacks(const std::string& firstId) { openOffers(firstId) || openGoldStore(); }

void goToHordes(bool findsThem) {
    const bool isShown = WorldMap::shown();
    if (!isShown) data().findMonsterOnWorldEnter = findsThem;
    showOwnState();
    if (isShown && findsThem) openFindNearMonster();
}
}

class HeroAdvanceItemsCell : public LayoutCell<HeroAdvanceItemsCell> {
public:
    bool init() override { return load("HeroAdvanceItemsCell"); }
    void setData(const Source& source, std::function<void(const Source&)> go) {
        m_source = source;
        m_go = std::move(go);
        const SourceLook& look = *std::ranges::find(looks, source.kind, &SourceLook::kind);
        icon(m_itemNode, look.picture, 74);
        const StageConfig* stage = source.kind == Source::kStage ? stages().stage(source.value) : nullptr;
        m_nameLabel->setString(lang(stage ? stage->title : look.name));
        m_goToBtn->setEnabled(!stage || isWithinReach(*stage));
    }

private:
    BIND_ALL(m_itemNode, m_nameLabel, m_goToBtn, onGoToBtnClicked);
    // In a chapter that the player has won something in; before that only the very first stage.
    static bool isWithinReach(const StageConfig& stage) {
        const bool isBegun = stages().stageToPlay(stage.chapter) > 1, isFirst = stage.chapter == 1 && stage.stage == 1;
        return isFirst || (isBegun && stages().progressOf(stage) != kStageLocked);
    }
    void onGoToBtnClicked() { m_go(m_source); }
    Source m_source;
    std::function<void(const Source&)> m_go;
    CCSafeObject<ControlButton> m_goToBtn;
    CCSafeObject<Node> m_itemNode;
    CCSafeObject<CCLabelVQ> m_nameLabel;
};

class HeroAdvanceItemsAchieveView : public PopupBaseView {
public:
    static HeroAdvanceItemsAchieveView* create(int itemId, int needed, Sources mode) {
        return make<HeroAdvanceItemsAchieveView>(itemId, needed, mode);
    }
    using PopupBaseView::init;
    bool init(int itemId, int needed, Sources mode) {
        if (!load("HeroAdvanceItemsView", {itemIcons(), general(100), worldSheets(1)})) return false;
        m_itemId = itemId;
        m_needed = needed;
        m_mode = mode;
        closeOutside(m_plate);
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 100}, nullptr, {.empty = "190985", .plate = m_plate});
        m_infoList->setVisible(mode == Sources::list);
        if (mode != Sources::list) resizeOnPlate(m_plate, m_infoList, 104);  // one row
        m_gotoNode->setVisible(mode != Sources::list);
        m_goToBtn->setVisible(mode != Sources::list);
        m_gotoNameLabel->setString(lang(mode == Sources::stars ? "190900" : isOfMonthCard() ? "hero_of_month_card" : "190985"));
        if (mode == Sources::stars) {
            CCLoadSprite::setTexture(m_gotoSprite, "star.png");
            CCCommonUtils::setSpriteMaxSize(m_gotoSprite, 74, true);
        }
        m_observers.on(notice::toolsChanged, [this] { refresh(); });
        return true;
    }
    void onShown() override { refresh(); }

private:
    BIND_ALL(m_plate, m_itemNode, m_nameLabel, m_desLabel, m_numLabel, m_dropLabel, m_infoList, m_gotoNode, m_gotoNameLabel, m_gotoSprite,
             m_goToBtn, onGoToBtnClicked);

    void refresh() {
        const ToolInfo& item = tools().getToolInfoById(m_itemId);
        const bool byStars = m_mode == Sources::stars;
        if (byStars) icon(m_itemNode, "star.png", 80);
        else ItemCell::in(m_itemNode, Reward::item(m_itemId, 0), 100, {.tip = false});
        m_nameLabel->setString(byStars ? "" : item.getName());
        m_desLabel->setString(lang(byStars ? "192085" : item.description));
        m_numLabel->setString(fmt::format("{}/{}", byStars ? heroState().stars : item.getCNT(), m_needed));
        m_numLabel->setVisible(m_mode != Sources::store);  // no number of shards recruits a hero who is a gift
        if (byStars)                                       // nothing above the line
            for (Node* part : std::initializer_list<Node*>{m_desLabel, m_numLabel}) part->setPositionY(m_itemNode->getPositionY());
        m_dropLabel->setVisible(m_mode == Sources::list);
        const std::vector<Source> sources = sourcesOf(item);
        if (m_mode == Sources::list)
            m_list.show(int(sources.size()), [this, sources](HeroAdvanceItemsCell* cell, int i) {
                cell->setData(sources[i], [this](const Source& source) { go(source); });
            });
    }

    std::string hero() const { return CCCommonUtils::getPropById(std::to_string(m_itemId), "hero"); }
    bool isOfMonthCard() const { return m_mode == Sources::store && comesWithMonthCard(heroConfig(hero())); }

    void go(const Source& source) {
        const int id = m_itemId;
        closeSelf();
        if (source.kind == Source::kPacks) openPacks(std::to_string(source.value));
        else if (source.kind == Source::kDefence) {
            closeAllWindows();
            goToDefence();
        } else if (source.kind == Source::kStage) TDStageSelectScene::open(source.value);
        else if (source.kind != Source::kPurchase) goToHordes(source.kind == Source::kHordes);
        else openSupply(tools().getToolInfoById(id).sales.empty() ? Supply::heroItem : Supply::heroCard, id);
    }
    void onGoToBtnClicked() {
        closeSelf();
        if (isOfMonthCard() && openMonthCard()) return;
        if (m_mode != Sources::stars) return openPacks(packOf(hero()));
        const int chapter = stages().getLatestChapter(0);
        TDStageSelectScene::open(chapter * kStagesOfChapter + stages().stageToPlay(chapter));
    }

    int m_itemId = 0, m_needed = 0;
    Sources m_mode = Sources::list;
    CCSafeObject<Node> m_plate, m_itemNode, m_infoList, m_gotoNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_numLabel, m_dropLabel, m_gotoNameLabel;
    CCSafeObject<Sprite> m_gotoSprite;
    CCSafeObject<ControlButton> m_goToBtn;
    ListOf<HeroAdvanceItemsCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openItemSources(int itemId, int needed, Sources sources) {
    return asDialog(HeroAdvanceItemsAchieveView::create(itemId, needed, sources));
}

PopupBaseView* openSourcesOf(const std::string& heroId) {
    if (heroes().getHeroRecruitType(heroId) == QJHeroController::kReady) return openHeroList();  // there he joins by a tap
    const HeroConfig& hero = heroConfig(heroId);
    if (hero.way == HeroConfig::kByStars) return openItemSources(hero.shards.item, hero.starsNeeded, Sources::stars);
    return openItemSources(hero.shards.item, hero.shards.count, hero.way == HeroConfig::kByGift ? Sources::store : Sources::list);
}

PopupBaseView* openCards(const std::string& heroId) {
    const HeroConfig& hero = heroConfig(heroId);
    const int card = hero.shards.item;
    if (PopupBaseView* monthCard = comesWithMonthCard(hero) ? openMonthCard() : nullptr) return monthCard;
    const bool isSold = hero.way == HeroConfig::kByShards && !tools().getToolInfoById(card).sales.empty();
    return isSold ? openSupply(Supply::heroCard, card, heroId) : openSourcesOf(heroId);
}
