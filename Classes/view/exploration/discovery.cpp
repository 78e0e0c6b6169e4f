// Lonely places on the map, which a march explores: their ring of buttons, and what is going on there.
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "controller/marches/marchActions.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "exploration.h"
#include "records/data.h"
#include "records/world/worldRecords.h"
#include "view/lord/lord.h"
#include "view/marches/troopCards.h"
#include "view/world/NewBaseTileInfo.h"
#include "view/world/world.h"

static std::string factOf(const WorldCityInfo& tile, const char* key) {
    return CCCommonUtils::getDiscoveryPropById(tile.discovery.id, key);
}

// How long the player's march stays there, and what it may find. Where soldiers are needed, they are listed too.
class QJDiscoverLayer : public PopupBaseView {
public:
    static QJDiscoverLayer* create(const WorldCityInfo& tile) { return make<QJDiscoverLayer>(tile); }
    using PopupBaseView::init;
    bool init(const WorldCityInfo& tile);

private:
    BIND_ALL(m_mainNode, m_infoList, m_rewardNode, m_timeBar, m_hintText, m_nameLabel, m_timeLabel, m_titleLb, m_desNode, m_desLb,
             onCloseClick);
    void onCloseClick() { closeSelf(); }
    void onGameTick();
    void showRewards(const std::string& items);
    int m_index = 0, m_shownLeft = -1;
    double m_end = 0, m_length = 0;  // world milliseconds
    CCSafeObject<Node> m_mainNode, m_infoList, m_rewardNode, m_timeBar, m_desNode;
    CCSafeObject<CCLabelVQ> m_hintText, m_nameLabel, m_timeLabel, m_titleLb, m_desLb;
    MixedList m_troops;
    Timer m_tick{this};
};

bool QJDiscoverLayer::init(const WorldCityInfo& tile) {
    const bool isBig = factOf(tile, "type") == "2";
    if (!PopupBaseView::init() || !load(isBig ? "Discovery" : "Discovery2", {common(29), itemIcons()})) return false;
    m_index = tile.objectIndex();
    m_length = tile.discovery.value * 1000.;
    m_end = tile.discovery.time * 1000 + m_length;
    closeOutside(m_mainNode);
    m_titleLb->setString(lang(factOf(tile, "title")));
    m_nameLabel->setString(isBig ? lang("171059", player().discoveryRemainCount) : lang("145506"));
    m_hintText->setString(lang(isBig ? "145508" : "145507"));
    m_hintText->setColor(isBig ? palette::red : palette::green);
    m_desNode->setVisible(false);
    showRewards(factOf(tile, "showItem"));
    if (isBig) {
        m_troops.make(m_infoList, {532, 104}, nullptr, {.empty = "140174", .plate = m_mainNode});
        if (const MarchInfo* march = world().ownMarchStayingAt(m_index))
            (new WorldMarchDetailUpdateCommand(march->uuid))
                ->fills(m_troops)
                ->then(this,
                       [this](const Dictionary& params) {
                           MarchDetailInfo detail;
                           detail.setInfo(params);
                           for (auto& [group, soldiers] : detail.soldierGroups) addTroopCards(m_troops, troopCardsOf(detail, group));
                           m_troops.show();
                       })
                ->orElse(this, [this] { m_troops.show(); })
                ->sendAndRelease();
        else m_troops.show();
    }
    m_tick.every(0.5f, [this] { onGameTick(); });
    onGameTick();
    return true;
}

void QJDiscoverLayer::showRewards(const std::string& items) {
    constexpr float kSize = 92, kStep = 108;
    float x = kSize / 2;
    for (std::string_view id : splitText(items, ";")) {
        if (id.empty()) continue;
        const Reward item = Reward::item(toInt(id), 0);
        ItemCell* cell = ItemCell::create(item, kSize, {.counted = false, .tip = false});
        cell->setPosition(x, kSize / 2);
        x += kStep;
        m_rewardNode->addChild(cell);
        TapArea::over(cell, {{-kSize / 2, -kSize / 2}, {kSize, kSize}}, [] {})->held =
            [this, item, place = cell->getPositionX()](bool down) {
                m_desNode->setVisible(down);
                m_desNode->setPositionX(m_rewardNode->getPositionX() + place);
                m_desLb->setString(rewardName(item));
            };
    }
}

void QJDiscoverLayer::onGameTick() {
    const int left = int((m_end - world().getTime()) / 1000);
    if (m_shownLeft == left) return;
    m_shownLeft = left;
    if (left < 1 || !world().ownMarchStayingAt(m_index)) return closeSelf();
    m_timeLabel->setString(written::countdown(left));
    m_timeBar->setScaleX(m_length > 0 ? float(std::clamp(1 - left * 1000. / m_length, 0., 1.)) : 0);
}

// --- the ring around such a place

class QJDiscoveryTile : public NewBaseTileInfo {
public:
    bool init() override {
        m_holder = m_tile.ownerName;
        m_useText = factOf(m_tile, "useDialog");
        if (!NewBaseTileInfo::init()) return false;
        m_nameNode->setPositionY(-28);  // below it stands the time that is left
        requestDetail();
        return true;
    }

private:
    bool isCostly() const { return m_tile.type == kCostlyDiscoveryTile; }
    bool isOwn() const { return !m_tile.ownerName.empty() && m_tile.ownerName == player().name; }
    std::string favoriteName() const override { return lang(factOf(m_tile, "name")); }

    void requestDetail() {
        askDetail([this](const Dictionary& detail) {
            m_holderUid = detail.getString("uid");
            WorldCityInfo* tile = world().getWorldCityInfo(m_tile.index);
            if (m_holderUid.empty()) {
                if (tile) tile->ownerName.clear();
                forgetHolder();
            } else {
                m_tile.discovery = {detail.getString("t1"), detail.getInt("l"), detail.getInt("v"), detail.getDouble("sot")};
                if (tile) tile->discovery = m_tile.discovery;
            }
            refreshView();
        });
    }

    void refreshView() override {
        if (const std::string before = std::exchange(m_holder, m_tile.ownerName); before != m_holder) {
            if (before == player().name && m_holder.empty()) return closeThis();  // the exploration is over
            requestDetail();
        }
        setTitle(favoriteName());
        addNameNode();
        const PlayerTileInfo* holder = findPlayerTile(m_tile.ownerName);
        const bool isHome = isAtHome(m_tile);
        const auto info = [this](int position) { return TileButton{position, kInfoButton, [this] { explain(); }}; };
        const auto profile = [this](int position, const char* text = "108721") {
            return TileButton{position, {kProfileButton.state, text, kProfileButton.name}, [this] {
                                  withOwnerUid(m_holderUid, [](const std::string& uid) { openProfile(uid); });
                              }};
        };
        if (!isHome) setButtons({holder ? profile(1, "108742") : info(1)});
        else if (!holder) setButtons({{3, {1, m_useText.c_str(), "explore"}, [this] { explore(); }}, info(2)});
        else if (isOwn()) setButtons({recallButton(3), info(2)});
        else if (holder->relation == kAlliedMarch || !isCostly()) setButtons({profile(2), info(3)});
        else setButtons({{3, kAttackButton, [this] { attack(); }}, profile(2), scoutButton(5), info(4)});
    }

    static void setOut(const worldGrid::Place& place, TargetOwner haveOwner) {
        world().openMarchDeploy({.target = place, .haveOwner = haveOwner, .method = kDiscoveryMarch});
    }

    void explore() {
        noteWantToFight();
        if (isCostly()) return setOut(m_tile.place(), kUnowned);
        const int stamina = toInt(factOf(m_tile, "cost_exp"));
        if (world().stamina.points < stamina) return refuse(lang("137490"));
        (new WorldMarchCommand({.target = m_tile.place(), .method = kDiscoveryMarch, .ownerFlag = true, .stamina = stamina}))
            ->sendAndRelease();
    }

    void attack() {
        noteWantToFight();
        const worldGrid::Place place = m_tile.place();
        if (player().protectEndTime > worldNow()) askPastOwnShield([place] { setOut(place, kOwned); });
        else if (world().haveMarchToIndex(place.index)) {
            CallFunc* again = CallFunc::create([place] { setOut(place, kUnowned); });
            YesNoDialog::show2BtnsDiaLog(lang("145510"), again, nullptr, lang("77770156").c_str(), lang("77770157").c_str());
        } else setOut(place, kOwned);
    }

    void explain() {
        if (isOwn()) openDialog(QJDiscoverLayer::create(m_tile));
        else openDialog(TipsNewView::create(lang("108730"), lang(factOf(m_tile, "description"))));
    }

    std::string m_holder, m_holderUid, m_useText;
};

constexpr TilePopupRow discoveryPopups[] = {
    {kDiscoveryTile, "world_space", NewBaseTileInfo::open<QJDiscoveryTile>},
    {kCostlyDiscoveryTile, "world_space", NewBaseTileInfo::open<QJDiscoveryTile>},
};
void addDiscoveryPopups() { addTilePopups(discoveryPopups); }

// --- samples

PopupBaseView* openSampleDiscovery(bool isBig) {
    WorldCityInfo tile;
    for (auto& [uuid, march] : world().marches)
        if (march.isOwn()) tile.index = march.targetIndex;
    tile.discovery = {isBig ? "830201" : "830101", 2, isBig ? 3600 : 600, world().getTime() / 1000 - 200};
    return asDialog(QJDiscoverLayer::create(tile));
}
