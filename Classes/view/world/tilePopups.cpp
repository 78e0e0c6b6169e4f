// The popups of land, cities, fields, ruins and the Capitol, and which type of tile opens which.
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "NewBaseTileInfo.h"
#include "commands/world/PlaceCommands.h"
#include "controller/battle/GmController.h"
#include "controller/city/FunBuildController.h"
#include "controller/events/ActivityController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/marchActions.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/troops/ArmyController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/allianceRights.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/city/FunBuildInfo.h"
#include "records/core/ResourceInfo.h"
#include "records/data.h"
#include "scene/world/MapTaps.h"
#include "scene/world/mapKit.h"
#include "view/alliance/alliance.h"
#include "view/allianceevents/allianceevents.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliancewar/alliancewar.h"
#include "view/lord/lord.h"
#include "view/marches/marches.h"
#include "view/marches/troopCards.h"
#include "view/store/store.h"
#include "world.h"

constexpr int kSiegeEvent = 3;

static const FunBuildInfo* highestBuilding(int type) { return buildings().getFunbuildById(buildings().getMaxLvBuildByType(type)); }
static int radarLevel() { return highestBuilding(buildingTypes::kRadar) ? highestBuilding(buildingTypes::kRadar)->level : 0; }

// --- empty land

static const char* whyNotToCentre() {
    const GreatLaunchCenterInfo& centre = launchCentre();
    const bool isStrong = player().getTotalPower() >= centre.crossPlayerPower &&
                          buildings().getMainCityLv() >= centre.crossFightMoveLevel && centre.serverOpenDate >= centre.crossOpenDate;
    if (!CCCommonUtils::checkIsOpenByKey("great_military_fortress") || centre.startTime <= 0) return "171778";
    if (!isStrong) return "171776";
    return tools().isItemEnough(centre.crossTicket, 1) ? nullptr : "171777";
}

static double kingdomMoveEnd() { return player().regTime + data().teleportLimitTime * 3600.; }

// What the Depot doesn't hold stays behind.
static bool isMoveResForbidden() {
    const FunBuildInfo* depot = highestBuilding(buildingTypes::kDepot);
    if (!depot) return true;
    const ResourceInfo& stock = data().resourceInfo;
    const int level = buildings().getMainCityLv();
    return stock.wood >= depot->para1 && stock.food >= depot->para4 &&
           (level < buildings().getStoneOpenLv() || stock.stone >= depot->para2) &&
           (level < buildings().getIronOpenLv() || stock.iron >= depot->para3);
}

static void askPastDepot(std::function<void()> go) {
    if (data().transResForbiddenSwith && isMoveResForbidden()) confirm(lang("700000"), std::move(go));
    else go();
}

namespace {
class TransKingdomAlertPopUpView : public PopupBaseView {
public:
    static TransKingdomAlertPopUpView* create(int mode) { return make<TransKingdomAlertPopUpView>(mode); }
    using PopupBaseView::init;
    bool init(int mode) {
        if (!load("crossserveralert")) return false;
        m_mode = mode;
        m_hintText->setString(lang(mode == 1 ? "170330" : player().isInAlliance() ? "170332" : "settle_for_good"));
        if (mode == 1 && !player().isGameMaster())
            m_left.start([this](int seconds) { m_leftTime->setString(seconds > 0 ? lang("170331", written::countdown(seconds)) : ""); },
                         data().changeTime(kingdomMoveEnd()));
        return true;
    }

private:
    BIND_ALL(m_hintText, m_leftTime, onClickOKBtn, onClickCancelBtn);
    void onClickCancelBtn() { closeSelf(); }
    void onClickOKBtn() {
        const int mode = m_mode;
        closeSelf();
        if (mode == 1) return void(openKingdomMoveQuestion(2));
        const ToolInfo& item = tools().getToolInfoById(itemIds::kStateRelocation);
        if (item.getCNT() <= 0) return;
        askPastDepot(holding(std::pair(item.uuid, world().getCurrentServerId()), [](const auto& move) {
            (new WorldCrossCityMoveCommand(0, move.first, move.second, WorldCrossCityMoveCommand::kForGood))->sendAndRelease();
        }));
    }

    CCSafeObject<CCLabelVQ> m_hintText, m_leftTime;
    Countdown m_left{this};
    int m_mode = 1;
};

class BlankTile : public NewBaseTileInfo {
    void refreshView() override {
        setTitle(lang(m_tile.terrainName));
        reportMapScreen("Field");
        const bool invades = !isAtHome(m_tile) && world().canBattle_kill();
        const TileButton relocate{
            2, invades ? TileButtonLook{0, "79000008", "relocate"} : kTeleportButton, [this, invades] { onClickTeleport(invades); }};
        if (isAtHome(m_tile)) return setButtons(homeButtons(relocate));
        const bool isYoung = player().crossFightSrcServerId <= 0 && data().getTimeStamp() < kingdomMoveEnd() &&
                             buildings().getMainCityLv() < data().newTransKingdomLevel &&
                             tools().isItemEnough(itemIds::kStateRelocation, 1) && !world().isInGreatLaunchCenter();
        if (isYoung) setButtons({relocate, {3, {30, "170328", "settle"}, [this] { onClickTransKingdom(); }}});
        else if (invades) setButtons({relocate, {3, kInfoButton, [] { CCCommonUtils::showSingleFAQ("45214"); }}});
        else setButtons({{1, relocate.look, relocate.act}});
    }
    std::vector<TileButton> homeButtons(const TileButton& relocate) {
        std::vector<TileButton> buttons{relocate};
        if (canOccupy() && ownAlliance().rank >= kMovesMembersFromRank)
            buttons.push_back({0, {22, "115285", "invite"}, holding(m_tile.index, [](int index) { openMemberInvitation(index); })});
        if (canOccupy() && ownAlliance().rank >= kOfficerRank && world().switches.hasTerritories)
            buttons.push_back({0, {26, "115302", "place"}, [index = m_tile.index] {
                                   if (!isBarredByWar()) openTerritory(index, true);
                               }});
        buttons.push_back({0, kOccupyButton, [this] { onClickOccupy(); }, !canOccupy()});
        return linedUp(buttons);
    }
    void onClickTeleport(bool invades) {
        const bool entersCentre = !isAtHome(m_tile) && world().isInGreatLaunchCenter();
        if ((invades || entersCentre) && armies().isHeroBeCaptured()) return toast("79000004");
        if (const char* why = entersCentre ? whyNotToCentre() : nullptr) return toast(why);
        if (movesForGood() && !data().isCityMoved) {
            stayOpen();
            return tell("79000000");
        }
        const bool isBarred = buildings().getMainCityLv() <= data().beginnerMoveLevel && world().isInFresherForbidenArea(m_tile.index);
        if (isBarred && (isAtHome(m_tile) || movesForGood())) {
            stayOpen();
            return tell(isAtHome(m_tile) ? "108878" : "104948");
        }
        if (movesForGood() && buildings().getMainCityLv() > data().beginnerMoveLevel) return refuse(lang("108751"));
        reportMapScreen("Field_Telept");
        const std::function<void()> go = holding(m_tile.index, [](int index) { openMoveCity(index); });
        if (invades) confirm(lang("79000002"), go);
        else if (movesForGood()) askPastDepot(go);
        else go();
    }
    bool canOccupy() const { return m_tile.terrainType == worldGrid::Terrain::space; }
    void onClickOccupy() {
        if (!canOccupy()) return refuse(lang("108733"));
        noteWantToFight();
        world().openMarchDeploy({.target = m_tile.place()});
        reportMapScreen("Field_Occupy");
    }
    void onClickTransKingdom() {
        if (!data().isCityMoved) {
            stayOpen();
            return tell("79000000");
        }
        openKingdomMoveQuestion(1);
    }
};

// --- cities and camps

class PlayerTile : public NewBaseTileInfo {
public:
    bool init() override {
        if (!NewBaseTileInfo::init()) return false;
        requestDetail();
        return true;
    }

private:
    struct Assault {
        worldGrid::Place place;
        WorldCityType type;
        float slowDown;
        bool tooStrong;
    };
    std::string favoriteName() const override { return nameWithTag(m_tile.ownerName, m_tile.allianceTag); }
    PlayerTileInfo owner() const { return findPlayerTile(m_tile.ownerName) ? *findPlayerTile(m_tile.ownerName) : PlayerTileInfo(); }
    bool isCamp() const { return m_tile.type == kCampTile; }
    bool isInProtect() const override { return !isCamp() && owner().protectEnd - worldNow() >= 1000; }

    void requestDetail() {
        askDetail([this](const Dictionary& detail) {
            m_ownerUid = detail.getString("uid");
            m_assault.tooStrong = detail.getBool("targetTooStrong");
            m_assault.slowDown = detail.getBool("slowDown") ? float(detail.getDouble("slowDownEffect") / 100) : 0;
            data().armyLoadMultiple = float(detail.getDouble("armyloadMultiple"));
        });
    }

    void refreshView() override {
        constexpr const char* screens[2][3] = {{"PCity", "AllyPCity", "OthPCity"}, {"PTroop", "AllyPTroop", "OthPTroop"}};
        const MarchOwner relation = owner().relation;
        setTitle(relation == kOwnMarch ? lang("108678") : favoriteName());
        // That one tells where he comes from.
        if (isCamp()) {
            setTitle(relation == kOwnMarch ? favoriteName() : "");
            addNameNode();
        }
        if (!isAtHome(m_tile)) {
            if (isCamp() || relation != kForeignMarch) return setButtons({profileButton(1)});
            return setButtons(withMissile(3, {profileButton(2)}));
        }
        reportMapScreen(screens[isCamp()][relation]);
        setButtons(isCamp()                ? campButtons(relation)
                   : relation == kOwnMarch ? ownButtons()
                                           : withAppointment(relation == kAlliedMarch ? allyButtons() : enemyButtons()));
    }

    TileButton profileButton(int position, TileButtonLook look = kProfileButton) {
        return {position, look, [this] { withOwnerUid(m_ownerUid, [](const std::string& uid) { openProfile(uid); }); }};
    }

    static bool appoints() { return player().officer == "216000" && !CCCommonUtils::isKuaFuWangZhan(); }

    // A Governor's button takes the place below the others.
    std::vector<TileButton> withAppointment(std::vector<TileButton> buttons) {
        const bool isGuest = m_tile.srcServer > 0 && m_tile.srcServer != player().serverId;
        if (!appoints() || isGuest) return buttons;
        buttons.push_back({6, {19, "110064", "appoint"}, [this] {
                               withOwnerUid(m_ownerUid, [name = m_tile.ownerName](const std::string& uid) { openAppointment(uid, name); });
                           }});
        return buttons;
    }

    std::vector<TileButton> campButtons(MarchOwner relation) {
        if (relation == kOwnMarch) return {troopsButton(2), recallButton(3)};
        std::vector<TileButton> buttons{profileButton(relation == kForeignMarch ? 2 : 1)};
        if (relation == kForeignMarch) buttons.push_back({3, kAttackButton, [this] { attack(); }});
        if (relation == kForeignMarch && radarLevel() > 1) buttons.push_back(scoutButton(1));
        return buttons;
    }

    std::vector<TileButton> ownButtons() {
        return {{1,
                 {20, "102282", "buffs"},
                 [] {
                     reportMapScreen("PCity_Citybuff");
                     openItemStatusList();
                 }},
                {2, kOwnProfileButton, [] { openProfile(); }},
                {3, kEnterButton, [] {
                     reportMapScreen("PCity_Enter");
                     WorldMap::shown()->leaveWorld();
                 }}};
    }

    // The player's troops wait there for a rally to set out.
    bool hasRally() const {
        return std::ranges::any_of(world().marches, [city = m_tile.objectIndex()](const auto& entry) {
            const MarchInfo& march = entry.second;
            return march.isOwn() && isOneOf(march.method, {kRallyMarch, kJoinRallyMarch}) && march.state == kMarchStaying &&
                   march.startTime > worldNow() && isOneOf(city, {march.startIndex, march.targetIndex});
        });
    }

    std::vector<TileButton> allyButtons() {
        std::vector<TileButton> buttons{profileButton(0, {kProfileButton.state, "108552", kProfileButton.name})};
        if (hasRally()) buttons.push_back({0, {17, "108739", "war"}, [] { openAllianceWar(); }});
        if (!hasRally() && world().ownMarchStayingAt(m_tile.objectIndex())) buttons.push_back(troopsButton(0, {9, "108741", "troops"}));
        else buttons.push_back({0, kReinforceButton, [this] { reinforce(); }});
        buttons.push_back({0, kAidButton, [this] { sendGoods(); }});
        const int item = isInProtect() ? 0 : tools().getHaveItemByTypeId(36);
        const TileButton bandages{6, {33, "500200736", "bandages"}, [this, item] { useOnOwner(item); }};
        if (item && appoints()) buttons.insert(buttons.begin(), bandages);
        buttons = linedUp(buttons);
        if (item && !appoints()) buttons.push_back(bandages);
        return buttons;
    }

    void sendGoods() {
        auto* owner = autoreleased(new AllianceInfoMember());
        owner->name = m_tile.ownerName;
        owner->pointId = m_tile.objectIndex();
        if (const PlayerTileInfo* city = findPlayerTile(m_tile.ownerName)) owner->mainCityLv = city->cityLevel;
        openAllianceTrade(owner);
    }

    bool mayRally() const {
        const bool isWorthIt = owner().cityLevel >= data().worldAllianceWar[0] || !m_tile.allianceTag.empty();
        return player().isInAlliance() && highestBuilding(buildingTypes::kWarRoom) && isWorthIt;
    }

    std::vector<TileButton> enemyButtons() {
        const bool rallies = mayRally(), scouts = radarLevel() > 0;
        std::vector<TileButton> buttons{profileButton(2), {3, kAttackButton, [this] { attack(); }}};
        if (rallies) buttons.push_back({4, kRallyButton, [this] { rally(); }});
        if (scouts) buttons.push_back(scoutButton(rallies ? 5 : 4));
        return withMissile(rallies == scouts ? 1 : 5, buttons);
    }

    std::vector<TileButton> withMissile(int position, std::vector<TileButton> buttons) {
        auto aim = [this] {
            if (m_tile.cross == 1) return refuse(lang("79000011"));
            if (isInProtect()) return toast("108623");
            if (const std::string why = whyNoMissile(owner().cityLevel, owner().airDefenceEnd > worldNow()); !why.empty())
                return refuse(why);
            aimMissileAt(m_tile.objectIndex(), m_tile.serverId);
        };
        buttons.push_back({position, {32, "109508", "missile"}, aim});
        return buttons;
    }

    void reinforce() {
        reportMapScreen("AllyPCity_Reinfrcmnt");
        openReinforceTip(m_tile.place());
    }

    void rally() {
        if (m_tile.cross == 1) return refuse(lang("79000011"));
        if (isInProtect()) return toast("108623");
        askPastOwnShield(holding(m_tile.place(), openRallySetUp));
    }

    void useOnOwner(int item) {
        if (isInProtect()) return toast("108623");
        withOwnerUid(m_ownerUid, [item](const std::string& uid) { tools().useTool(item, 1, true, false, "", uid); });
    }

    void attack() {
        reportMapScreen("OthPCity_Attack");
        if (m_tile.cross == 1) return refuse(lang("79000011"));
        if (isInProtect() && !gameMaster().getDemoBattle()) return toast("108623");
        noteWantToFight();
        m_assault.place = m_tile.place();
        m_assault.type = m_tile.type;
        const std::function<void()> go = holding(m_assault, [](const Assault& assault) {
            auto setUp = [assault] {
                world().openMarchDeploy(
                    {.target = assault.place, .haveOwner = kOwned, .targetType = assault.type, .timeFactor = assault.slowDown});
            };
            if (assault.tooStrong)
                YesNoDialog::open({.text = lang("105152"), .ok = lang("105153"), .hasCancel = true, .yes = CallFunc::create(setUp)});
            else setUp();
        });
        const bool isShielded = player().protectEndTime > worldNow();
        if (!isShielded && !isCamp() && owner().resourceProtectEnd - worldNow() >= 1000) confirm(lang("103764"), go);
        else askPastOwnShield(go);
    }

    std::string m_ownerUid;
    Assault m_assault{};
};

class VirtualPlayerTile : public NewBaseTileInfo {
public:
    bool init() override {
        if (!NewBaseTileInfo::init()) return false;
        askDetail([this](const Dictionary&) { refreshView(); });
        return true;
    }

private:
    std::string favoriteName() const override { return nameWithTag(virtualName(m_tile.virtualPlayer), m_tile.virtualPlayer.allianceTag); }
    bool isInProtect() const override { return data().vplayerProtect; }
    void refreshView() override {
        setTitle(favoriteName());
        std::vector<TileButton> buttons{{3, kAttackButton, [this] { attack(); }}};
        if (radarLevel() >= 2) buttons.push_back(scoutButton(2));
        buttons.push_back({1, kProfileButton, [id = m_tile.virtualPlayer.id] { openVirtualProfile(id); }});
        setButtons(isAtHome(m_tile) ? buttons : std::vector<TileButton>());
    }
    void attack() {
        if (m_tile.cross == 1) return refuse(lang("79000011"));
        if (isInProtect() && !gameMaster().getDemoBattle()) return toast("108623");
        noteWantToFight();
        askPastOwnShield(holding(m_tile.place(), [](const worldGrid::Place& place) {
            world().openMarchDeploy({.target = place, .haveOwner = kOwned, .targetType = kVirtualPlayerTile});
        }));
    }
};

// --- fields

struct FieldKind {
    const char *name, *works, *sound;  // keys of the resource and of what yields it
    const char *screen, *buttons;      // for the statistics
};
// clang-format off
constexpr FieldKind fieldKinds[] = {
    {"108576", "102011", "city_wood",    "RsrcOilwell",   "RsrcOilwell"},
    {"108577", "102010", "city_mithril", "RsrcAlloymine", "RsrcAlloymine"},
    {"108578", "102012", "city_iron",    "RsrcSteelmill", "RsrcSteelmill"},
    {"108579", "102013", "city_farm",    "RsrcFarm",      "RsrcFarm"},
    {"108580", "108580", "city_iron",    "",              ""},
    {"108581", "108581", "city_iron",    "RsrcAlloymine", "RsrcDmdmine"},
};
// clang-format on
const FieldKind* fieldKindOf(const WorldCityInfo& field) {
    return field.resource.type >= 0 && field.resource.type < int(std::size(fieldKinds)) ? &fieldKinds[field.resource.type] : nullptr;
}

class ResourceTile : public NewBaseTileInfo {
public:
    bool init() override {
        if (!NewBaseTileInfo::init()) return false;
        m_gatherer = m_tile.ownerName;
        requestDetail();
        scheduleUpdate();
        return true;
    }

private:
    std::string favoriteName() const override {
        return (fieldKindOf(m_tile) ? lang(fieldKindOf(m_tile)->name) + " " : "") + CC_ITOA(m_tile.resource.level);
    }
    bool isOwn() const { return !m_tile.ownerName.empty() && m_tile.ownerName == player().name; }
    void report(const char* what) const {
        if (const FieldKind* kind = fieldKindOf(m_tile); kind && *kind->buttons) reportMapScreen(fmt::format("{}_{}", kind->buttons, what));
    }

    void requestDetail() {
        m_askedAt = worldNow();
        askDetail([this](const Dictionary& detail) { onDetailCallback(detail); });
    }

    void onDetailCallback(const Dictionary& detail) {
        m_gathererUid = detail.getString("uid");
        m_gathering = {};
        if (detail.has("q")) m_gathering.updateStay(detail);
        if (m_gathererUid.empty()) forgetHolder();
        if (detail.has("tq") && (m_total = detail.getInt("tq")) == 0) {
            WorldMap::shown()->updateDynamicMap();
            return closeThis();
        }
        data().armyLoadMultiple = float(detail.getInt("armyloadMultiple"));
        data().isFieldInTerritory = detail.has("territory_positive_effect");
        m_rawSpeed = float(detail.getDouble("spdraw"));
        refreshView();
    }

    void update(float) override {
        if (isFading() || m_total == 0) return;
        const double most = std::min(m_gathering.load, m_total), gathered = m_tile.ownerName.empty() ? 0 : gatheredBy(m_gathering);
        setTitle(written::count(m_total - (long long)std::min(gathered, most)), CCCommonUtils::getResourceIconByType(m_tile.resource.type));
        if (!m_tile.ownerName.empty() && gathered >= most && worldNow() - m_askedAt >= 1000) requestDetail();
    }

    void refreshView() override {
        if (const std::string before = std::exchange(m_gatherer, m_tile.ownerName); before != m_gatherer) {
            if (before == player().name && m_gatherer.empty()) return closeThis();
            requestDetail();
        }
        setTitle("", CCCommonUtils::getResourceIconByType(m_tile.resource.type));
        update(0);
        addNameNode();
        const PlayerTileInfo* gatherer = findPlayerTile(m_tile.ownerName);
        auto info = [this](int position) { return TileButton{position, kInfoButton, [this] { explain(); }}; };
        auto openGatherer = [this] { withOwnerUid("", [](const std::string& uid) { openProfile(uid); }); };
        const TileButton profile{2, kProfileButton, openGatherer};
        if (!isAtHome(m_tile)) setButtons({m_tile.ownerName.empty() ? info(1) : TileButton{1, kOwnProfileButton, openGatherer}});
        else if (!gatherer) setButtons({{3, kOccupyButton, [this] { sendTroops(); }}, info(2)});
        else if (isOwn()) setButtons({recallButton(3), info(2)});
        else if (gatherer->relation == kAlliedMarch) setButtons({profile, info(3)});
        else setButtons({{3, kAttackButton, [this] { sendTroops(); }}, profile, scoutButton(5), info(4)});
    }

    void sendTroops() {
        const bool isHeld = !m_tile.ownerName.empty();
        const auto& field = m_tile.resource;
        if (field.allianceValue * 1000 > worldNow() && !isOwnAlliance(field.alliance)) return toast(isHeld ? "108623" : "115482");
        if (CCCommonUtils::isKuaFuWangZhan() && field.level == 100) return refuse(lang("79000292"));
        noteWantToFight();
        const std::function<void()> go = holding(m_tile.place(), [](const worldGrid::Place& place) {
            world().openMarchDeploy({.target = place, .haveOwner = kOwned, .targetType = kResourceTile});
        });
        isHeld ? askPastOwnShield(go) : go();
        if (!isHeld) report("Occupy");
        tellGuide("WR_attack");
    }

    void explain() {
        report("Instrctn");
        const int type = m_tile.resource.type;
        if (const MarchInfo* march = isOwn() ? world().ownMarchStayingAt(m_tile.index) : nullptr)
            openFieldDetails(m_tile, march->uuid, m_total ? m_total : m_tile.resource.amount, m_rawSpeed);
        else if (const FieldKind* kind = fieldKindOf(m_tile))
            openDialog(TipsNewView::create(lang("108764", lang(kind->works)), lang(type == Reward::kGold ? "108631" : "108629")));
        else openDialog(TipsView::create(lang(type == 6 ? "108784" : "108785")));
    }

    std::string m_gatherer, m_gathererUid;
    MarchInfo m_gathering;  // its figures alone
    int m_total = 0;        // 0 until the server has told
    float m_rawSpeed = 0;
    double m_askedAt = 0;
};

// --- ruins

class MonsterTile : public NewBaseTileInfo {
    std::string favoriteName() const override { return lang("108655"); }
    void refreshView() override {
        setTitle(favoriteName());
        const TileButton info{isAtHome(m_tile) ? 2 : 1, kInfoButton, [] {
                                  reportMapScreen("Ruin_Instrctn");
                                  openDialog(TipsNewView::create(lang("108765"), lang("108656")));
                              }};
        const TileButton explore{3, {12, "108731", "explore"}, [this] {
                                     reportMapScreen("Ruin_Explore");
                                     openRuinDurations(m_tile);
                                 }};
        if (!isAtHome(m_tile)) return setButtons({info});
        const TileButton siege{
            1, {21, "133003", "siege"}, [] {
                if (player().isInAlliance()) openSiege();
                else
                    YesNoDialog::open({.text = lang("133032"), .ok = lang("115001"), .yes = CallFunc::create([] { openAllianceLobby(); })});
            }};
        events().anyOfType(kSiegeEvent).endTime > data().getWorldTime() ? setButtons({siege, info, explore}) : setButtons({info, explore});
    }
};

// --- the Capitol and its guns

class ThroneTile : public NewBaseTileInfo {
    bool isThrone() const { return m_tile.type == kThroneTile; }
    std::string favoriteName() const override { return isThrone() ? throneName(world().getCurrentServerId()) : lang("world_gun"); }
    void refreshView() override {
        const WorldCityInfo::Hold& hold = isThrone() ? m_tile.throne : m_tile.trebuchet;
        const int index = m_tile.objectIndex();
        const bool isHeld = !m_tile.ownerName.empty(),
                   isOurs = isHeld && (isThrone() ? world().isSelfThrone(m_tile) : world().isSelfTrebuchet(m_tile));
        const MarchInfo* own = world().ownMarchStayingAt(index);
        setTitle(isHeld ? nameWithTag(m_tile.ownerName, m_tile.allianceTag) : lang("world_holder_none"));
        auto march = [place = m_tile.place(), type = m_tile.type] {
            askPastOwnShield([=] { world().openMarchDeploy({.target = place, .haveOwner = kOwned, .targetType = type}); });
        };
        std::vector<TileButton> buttons;
        if (isAtHome(m_tile) && (isOurs || !isHeld))  // the server answers for the own State alone
            buttons.push_back({0, kTroopsButton, [index, uuid = own ? own->uuid : ""] { openOccupiedTroops(uuid, index); }});
        if (isAtHome(m_tile) && hold.times.stateAt(worldNow()) == kAtWar) {
            noteWantToFight();
            if (own) buttons.push_back(recallButton(0));
            else if (isOurs) buttons.push_back({0, kReinforceButton, march});
            else if (!isHeld) buttons.push_back({0, kOccupyButton, march});
            else
                buttons.insert(buttons.end(),
                               {scoutButton(0), {0, kAttackButton, march}, {0, kRallyButton, [place = m_tile.place()] {
                                                                                askPastOwnShield(holding(place, openRallySetUp));
                                                                            }}});
        }
        setButtons(linedUp(buttons));
    }
};
}

PopupBaseView* openKingdomMoveQuestion(int mode) { return asDialog(TransKingdomAlertPopUpView::create(mode)); }

// --- which opens which

static void openAfterFlash(const WorldCityInfo& tile, std::function<void()> opening) {
    WorldMapView::instance()->taps().flashThen(tile, std::move(opening));
}

static void openFieldPopup(const WorldCityInfo& field) {
    const int type = field.resource.type;
    const FieldKind* kind = fieldKindOf(field);
    if (kind) playSound(kind->sound);
    if (kind && *kind->screen) reportMapScreen(kind->screen);
    const int needed = type == Reward::kIron ? buildings().getIronOpenLv() : type == Reward::kStone ? buildings().getStoneOpenLv() : 0;
    if (buildings().getMainCityLv() < needed) return toast("108666", needed, lang(type == Reward::kIron ? "108641" : "108640"));
    NewBaseTileInfo::open<ResourceTile>(field);
}

static void openRuinPopup(const WorldCityInfo& ruin) {
    const int index = ruin.objectIndex();
    if (isAtHome(ruin) && world().ownMarchStayingAt(index)) openAfterFlash(ruin, [index] { openRuinSearch(index); });
    else if (isAtHome(ruin) && world().isHasMonsterAttackMarch()) tell("108668");
    else NewBaseTileInfo::open<MonsterTile>(ruin);
    tellGuide("WL_relic");
    reportMapScreen("Ruin");
}

static void openHordePopup(const WorldCityInfo& horde) {
    if (horde.monster.hp == 0) return;
    openAfterFlash(horde, [horde] { horde.type == kBossTile ? openActBoss(horde) : openWildMonster(horde); });
    if (horde.type == kBossTile) return;
    if (isAtHome(horde) && !worldLesson().fieldMonster) WorldMap::shown()->updateDynamicMap(horde.point, 2);
    reportMapScreen("Zombieherd");
}

static void openThronePopup(const WorldCityInfo& throne) {
    if (throne.throne.times.stateAt(worldNow()) > kAnnounced) NewBaseTileInfo::open<ThroneTile>(throne);
    else if (!world().isInGreatLaunchCenter()) openWarNotice(throne.throne.times);
}

static void openGunPopup(const WorldCityInfo& gun) {
    if (gun.trebuchet.times.stateAt(worldNow()) == kNotOpened) toast("110020");
    else NewBaseTileInfo::open<ThroneTile>(gun);
}

static std::vector<TilePopupRow>& tilePopupRows() {
    // clang-format off
    static std::vector<TilePopupRow> rows = {
        {kEmptyTile,         "world_space",   NewBaseTileInfo::open<BlankTile>},
        {kCityTile,          "city_castle",   NewBaseTileInfo::open<PlayerTile>},
        {kCampTile,          "world_space",   NewBaseTileInfo::open<PlayerTile>},
        {kResourceTile,      nullptr,         openFieldPopup},
        {kRuinTile,          "city_castle",   openRuinPopup},
        {kMonsterTile,       "world_monster", openHordePopup},
        {kThroneTile,        "city_castle",   openThronePopup},
        {kTrebuchetTile,     "city_military", openGunPopup},
        {kBossTile,          "world_monster", openHordePopup},
        {kVirtualPlayerTile, "city_castle",   NewBaseTileInfo::open<VirtualPlayerTile>},
    };
    // clang-format on
    return rows;
}

void addTilePopups(std::span<const TilePopupRow> rows) { tilePopupRows().insert(tilePopupRows().end(), rows.begin(), rows.end()); }

void openTilePopup(const WorldCityInfo& tile) {
    const auto row = std::ranges::find(tilePopupRows(), tile.type, &TilePopupRow::type);
    if (row == tilePopupRows().end() || !WorldMap::shown()) return;
    if (row->sound) playSound(row->sound);
    row->open(tile);
}
