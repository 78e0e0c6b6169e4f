#include "warKit.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/heroes/HeroState.h"

std::string cutToLetters(const std::string& text, size_t most) {
    return countUtf8(text) > most ? CCCommonUtils::subStrByUtf8(text, 0, int(most) - 1) + "..." : text;
}

void hintOfWar(const std::string& key, const std::string& argument) { CCCommonUtils::flyHint("", "", lang(key, argument), 2); }

// --- the sides of a war

static bool isTerritory(const AllianceTeamInfo& team) { return team.territoryFlag == "true"; }
bool isDemolition(const AllianceTeamInfo& team) {
    return isTerritory(team) && team.territoryStat == territoryRules::kTornDown && team.marchTime <= data().getWorldTime();
}

bool isContested(const AllianceTeamInfo& team) { return isTerritory(team) && team.territoryStat == -1; }

std::vector<TeamRef> warsIn(const Dictionary& reply) {
    std::vector<TeamRef> wars;
    eachDictionary(reply.getArray("list"),
                   [&](const Dictionary& entry) { wars.emplace_back(autoreleased(new AllianceTeamInfo()))->parseInfo(entry); });
    return wars;
}

void WarSide::showHead(Node* holder, float size) const {
    holder->removeAllChildren();
    if (!building.empty()) territories().addSpriteNode(building, holder, size);
    else if (isBoss) icon(holder, "Allance_boss_team_targr.png", size);
    else if (isHorde) icon(holder, CCCommonUtils::getGeneralPicById(lord.uid), size);
    else PlayerHead::in(holder, lord, size);
}

void WarSide::show() const { showOnWorldMap(place, march.empty() ? AwaitedOnMap{.tile = place.index} : AwaitedOnMap{.march = march}); }

WarSide attackerOf(const AllianceTeamInfo& team) {
    WarSide side{{team.attackUid, team.attackName, team.attackAAbbr, team.attackPic, team.attackPicVer}};
    side.place = placeAt(team.attackId, team.isCross ? team.attServerId : -1);
    if (team.monsterCount > 0) {
        side.isHorde = true;
        side.lord.name = CCCommonUtils::getNameById(team.attackUid);
        side.lord.tag = "";
    }
    if (team.marchType == kKnightMarch) side.march = team.marchId;
    return side;
}

WarSide targetOf(const AllianceTeamInfo& team) {
    WarSide side{{team.targetUid, team.targetName, team.targetAAbbr, team.targetPic, team.targetPicVer}};
    side.place = placeAt(team.targetId, team.isCross ? team.defServerId : -1);
    if (team.targetType == kBossTile) {
        side.isBoss = true;
        side.lord = {.name = lang("111300")};
    } else if (isTerritory(team) && team.targetUid.empty()) {
        side.building = team.territoryId.empty() ? territoryRules::kMain : team.territoryId;
        side.lord = {.name = team.territoryName, .tag = team.territoryAlAbbr};
    }
    return side;
}

// --- the heads of a rally's sides

bool isGathering(const AllianceTeamInfo& team) { return team.waitTime > data().getWorldTime(); }

std::vector<CCSafeObject<YuanJunInfo>> countedMembers(const AllianceTeamInfo& team) {
    auto members = team.member;
    if (!isGathering(team))
        std::erase_if(members, [](const auto& member) { return !member->isLeader && member->arrivalTime > data().getWorldTime(); });
    return members;
}

// As many as fit when they overlap a little, with a plus behind them where there is room for more or more are there than fit.
static void showHeads(Node* row, bool fromRight, const std::vector<WarSide>& heads, int places = 0) {
    const auto [width, size] = row->getContentSize();
    const float step = std::max(size * 0.84f, 1.f);  // a missing layout has no size
    const int most = 1 + int((width - size) / step), known = int(heads.size());
    const bool hasMore = known < most ? known < places : places > most;
    const int shown = std::min(known, hasMore ? most - 1 : most);
    row->removeAllChildren();
    for (int i = 0; i < shown + hasMore; ++i) {
        const float fromEnd = float(i) * step + size / 2;
        Node* holder = Node::create();
        holder->setPosition(fromRight ? width - fromEnd : fromEnd, size / 2);
        row->addChild(holder);
        if (i < shown) heads[i].showHead(holder, size);
        else icon(holder, "u_alliance_add01.png", size - 8);
    }
}

static std::vector<WarSide> headsOf(const std::vector<CCSafeObject<YuanJunInfo>>& troops) {
    std::vector<WarSide> heads;
    for (const auto& lord : troops) heads.push_back({{.uid = lord->uid, .name = lord->name, .pic = lord->pic, .picVer = lord->picVer}});
    return heads;
}

void showAttackerHeads(const AllianceTeamInfo& team, Node* row, bool fromRight) {
    const WarSide attacker = attackerOf(team);
    if (attacker.isHorde) return showHeads(row, fromRight, std::vector(team.monsterCount, attacker));
    const std::vector<WarSide> heads = headsOf(countedMembers(team));
    showHeads(row, fromRight, heads, team.mySide == 1 ? baseRallySize() : int(heads.size()));
}

void showDefenderHeads(const AllianceTeamInfo& team, Node* row, bool fromRight) {
    std::vector<WarSide> heads = headsOf(team.reinforce);
    heads.insert(heads.begin(), targetOf(team));
    if (team.mySide == 1) {
        heads.resize(5, {{.pic = "sos_unPerson"}});  // nobody knows who else is there
        return showHeads(row, fromRight, heads);
    }
    const bool takesHelp = team.reinfoceCount < team.reinforceMax || team.currSoldiers < team.maxSoldiers;
    showHeads(row, fromRight, heads, int(heads.size()) + takesHelp);
}

// --- troops

constexpr float kSoldierHeight = 92, kActionHeight = 84;

// His hero, and a card for each kind of soldiers.
static size_t cardsOf(const YuanJunInfo* troops) { return troops ? troops->soldiers->count() + !troops->heroId.empty() : 0; }

float TroopRowData::height() const {
    if (!isOpen || kind != kMarch) return TroopRow::kFolded;
    return TroopRow::kFolded + 12 + kSoldierHeight * float((cardsOf(troops) + 1) / 2) + (action.empty() ? 0 : kActionHeight);
}

namespace {
class YuanJunSoldierCell : public Node, public LayoutView {
public:
    static YuanJunSoldierCell* create(const std::string& id, const std::string& picture, const std::string& number) {
        return make<YuanJunSoldierCell>(id, picture, number);
    }
    using Node::init;
    bool init(const std::string& id, const std::string& picture, const std::string& number) {
        if (!load("YuanJunSoldierCell", {common(14)})) return false;
        icon(m_icon, picture, 70);
        m_nameTxt->setString(CCCommonUtils::getNameById(id));
        m_numTxt->setString(number);
        return true;
    }

private:
    BIND_ALL(m_icon, m_nameTxt, m_numTxt);
    CCSafeObject<Node> m_icon;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_numTxt;
};
}

void TroopRow::setData(const TroopRowData& data) {
    m_data = data;
    m_tick.stop();
    const bool isMarch = data.kind == TroopRowData::kMarch, isOpen = isMarch && data.isOpen;
    const float height = data.height();
    setContentSize({getContentSize().width, height});
    m_bg->setContentSize({m_bg->getContentSize().width, height - 6});
    m_moveNode->setPositionY(height - kFolded);
    m_unUseNode->setPositionY(height - kFolded);
    m_moveNode->setVisible(isMarch);
    m_unUseNode->setVisible(!isMarch);
    m_arrow->setRotation(isOpen ? 0 : -90);  // its picture points down
    m_soldierNode->removeAllChildren();
    m_sendHomeBtn->setVisible(isOpen && !data.action.empty());
    m_sendHomeBtn->setEnabled(data.mayAct);
    m_speedBtn->setVisible(false);
    m_barNode->setVisible(false);
    m_tipTxt->setString(data.text);
    m_tipTxt->setColor(data.isGray ? palette::dim : palette::bone);
    icon(m_joinNode, data.kind == TroopRowData::kScience ? "science_icon.png" : "u_alliance_add01.png", 64);
    CCCommonUtils::setAllSpriteGray(m_joinNode, data.isGray);
    if (!isMarch) return;

    const YuanJunInfo& troops = *data.troops;
    showFace(troops);
    m_playerName->setString(troops.name);
    m_numTxt->setString(troops.num > 0 ? lang("115156", written::count(troops.num)) : "");
    CCCommonUtils::setButtonTitle(m_sendHomeBtn, data.action);
    if (isOpen) {
        int place = 0;
        const auto add = [&](const std::string& id, const std::string& picture, const std::string& number) {
            Node* cell = YuanJunSoldierCell::create(id, picture, number);
            cell->setPosition(place % 2 ? 306.f : 10.f, height - kFolded - 4 - kSoldierHeight * float(place / 2 + 1));
            m_soldierNode->addChild(cell);
            ++place;
        };
        if (const std::string& hero = troops.heroId; !hero.empty())
            add(hero,
                heroConfig(hero).exists() ? heroConfig(hero).pic + "_herohead.png" : "dafaultHeroIcon.png",
                written::level(troops.heroLevel));
        eachDictionary(troops.soldiers, [&](const Dictionary& entry) {
            const std::string unit = entry.getString("armyId");
            add(unit, CCCommonUtils::getHeadIconByXml(unit), written::count(entry.getInt("count")));
        });
    }
    showState();
    if (troops.arrivalTime > GlobalData::shared()->getWorldTime()) m_tick.every(1, [this] { showState(); });
}

// Their owner where a general leads them; else their largest army.
void TroopRow::showFace(const YuanJunInfo& troops) {
    std::string largest;
    int most = 0;
    if (troops.heroId.empty() && !troops.generals->count())
        eachDictionary(troops.soldiers, [&](const Dictionary& entry) {
            if (entry.getInt("count") > most) {
                most = entry.getInt("count");
                largest = entry.getString("armyId");
            }
        });
    m_icon->removeAllChildren();
    if (largest.empty())
        return void(PlayerHead::in(m_icon, {.uid = troops.uid, .name = troops.name, .pic = troops.pic, .picVer = troops.picVer}, 84));
    icon(m_icon, CCCommonUtils::getHeadIconByXml(largest), 84);
    if (!CCCommonUtils::isAirSolder(largest)) return;
    Sprite* badge = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite("airSolder.png"), 36);
    badge->setPosition(28, -28);
    m_icon->addChild(badge);
}

void TroopRow::showState() {
    const YuanJunInfo& troops = *m_data.troops;
    const double left = troops.arrivalTime - GlobalData::shared()->getWorldTime();
    const bool isOnItsWay = left > 0;
    m_barNode->setVisible(isOnItsWay);
    m_speedBtn->setVisible(isOnItsWay && m_data.speedUp);
    m_statusTxt->setString(isOnItsWay ? lang(troops.isLeader ? "115351" : "115136") + " " + written::countdown((long long)left)
                                      : m_data.text);
    if (!isOnItsWay) return m_tick.stop();
    const double whole = std::max(1., troops.arrivalTime - troops.startTime);
    m_progress->setScaleX(float(std::clamp(1 - left / whole, 0., 1.)));
}

void TroopList::make(Node* area, std::function<void(const TroopRowData&)> tappedPlace) {
    m_list.make(area, {608, TroopRow::kFolded}, [this, tappedPlace](int index) {
        const TroopRowData row = m_rows[index];
        if (row.kind != TroopRowData::kMarch) return tappedPlace(row);
        if (!m_open.erase(row.troops->uuid)) m_open.insert(row.troops->uuid);
        refresh();
    });
}

void TroopList::show(std::vector<TroopRowData> rows) {
    m_rows = std::move(rows);
    for (TroopRowData& row : m_rows) {
        row.isOpen = row.troops && m_open.contains(row.troops->uuid);
        m_list.add<TroopRow>(row.height(), row);
    }
    m_list.show();
}
