// What a scout has seen, and the notice that another one has been here.
#include "Ext/utils/written.h"
#include "ReportView.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/GeneralInfo.h"
#include "records/mail/mailContents.h"
#include "records/world/worldGrid.h"
#include "reportRows.h"
#include "reportWindows.h"
#include "troopRows.h"
#include "view/lord/lord.h"

namespace {

// The lord who was seen, or the building that nobody guards.
class DetectPlayerInfoCell : public Node, public LayoutView {
public:
    static DetectPlayerInfoCell* create(const Dictionary& user) { return make<DetectPlayerInfoCell>(user); }
    using Node::init;
    bool init(const Dictionary& user) {
        if (!load("DetectPlayerCell")) return false;
        const bool isBuilding = user.getInt("noDef") != 0, hasLord = !isBuilding && user.getString("npcId").empty();
        LordFace face = faceOf(&user);
        if (user.has("npcId") && hasText(face.name)) face.name = lang(face.name);
        m_playName->setString(face.nameWithTag());
        m_playLv->setString(user.has("lv") ? lang("102272", user.getInt("lv")) : "");
        linkToCity(m_playPoint, user);
        const CCSafeObject<Dictionary> kept = autoreleased(new Dictionary(user));
        if (isBuilding) icon(m_playHeadNode, territories().getPicName(user.getString("tItemId")) + ".png", 92);
        else PlayerHead::in(m_playHeadNode, face, 92, {.tapped = [kept] { openLordOf(kept); }});
        const int heroState = user.getInt("heroState");
        const std::string hero = user.getString("heroId");
        const bool leads = isHero(hero) && (heroState & ~2);
        m_suzerain->setString(!hasLord ? "" : leads ? lang("78000130", heroName(hero)) : lang("78000131"));
        if (hasLord && !leads) CCCommonUtils::setAllSpriteGray(m_playHeadNode, true);
        return true;
    }

private:
    BIND_ALL(m_playHeadNode, m_playName, m_playLv, m_playPoint, m_suzerain);
    CCSafeObject<Node> m_playHeadNode;
    CCSafeObject<CCLabelVQ> m_playName, m_playLv, m_playPoint, m_suzerain;
};

// --- sections

const Dictionary& partOf(const Dictionary& seen, const char* key) { return *CCCommonUtils::castDict(seen.objectForKey(key)); }
bool isAbout(const Dictionary& part) { return part.getBool("about"); }
std::string totalOf(const Dictionary& part) { return countText(part.getLong("total"), isAbout(part)); }

Node* heroRow(const Dictionary& lord) {
    const std::string hero = lord.getString("heroId");
    return isHero(hero) ? PictureRow::create(heroPicture(hero), heroName(hero), lang("102272", lord.getInt("level"))) : nullptr;
}

void addResources(DetectBgCell& section, const Dictionary& seen) {
    const Dictionary& stores = partOf(seen, "resource");
    constexpr std::pair<const char*, int> kinds[] = {{"exp", 6},
                                                     {"power", 9},
                                                     {"wood", 0},
                                                     {"stone", 1},
                                                     {"iron", 2},
                                                     {"food", 3},
                                                     {"silver", 4},
                                                     {"chip", 12},
                                                     {"diamond", 13},
                                                     {"gold", 5}};
    section.setTitle("", lang("114126"), "+ " + lang("114127"));
    for (const auto& [key, type] : kinds) {
        if (!stores.has(key)) continue;
        const long long held = stores.getLong(key), lies = stores.getLong(std::string(key) + "_not_collected");
        section.addRow(RewardLine::create({type, 0, held}, written::count(held) + (lies > 0 ? " + " + written::count(lies) : "")));
    }
    if (stores.getBool("isResourceShieldState")) section.addRow(TextRow::create(lang("103766"), "", palette::amber));
}

void addWall(DetectBgCell& section, const Dictionary& seen) {
    const Dictionary& stores = partOf(seen, "resource");
    section.setNumTitle(lang("102206"),
                        written::count(stores.getLong("cityDefValue")) + "/" + written::count(stores.getLong("cityDefMax")));
}

void addDefence(DetectBgCell& section, const Dictionary& seen) {
    const Dictionary& defence = partOf(seen, "defence");
    section.setNumTitle(lang("105530"), defence.count() ? totalOf(defence) : "~0");
    const Dictionary& user = partOf(seen, "user");
    if (Node* hero = user.getInt("heroState") == 1 ? heroRow(user) : nullptr) section.addRow(hero);
    eachDictionary(defence.getArray("arms"),
                   [&](const Dictionary& army) { section.addRow(DetectArmyCell::create(army.getString("id"), army.getInt("num"), true)); });
}

void addHelpers(DetectBgCell& section, const Dictionary& seen) {
    const Dictionary* about = seen.getDictionary("rein_about");
    const Array *lords = seen.getArray("rein_detail"), *armies = seen.getArray("rein_about_detail");
    long long total = 0;
    bool isGuess = false;
    for (size_t i = 0; armies && i < armies->count(); ++i)
        eachDictionary(armies->getArray(i), [&](const Dictionary& army) {
            total += army.getLong("count");
            isGuess = isAbout(army);
        });
    section.setNumTitle(lang("105531"), about ? totalOf(*about) : countText(total, isGuess));
    for (size_t i = 0; lords && i < lords->count(); ++i) {
        const Dictionary* lord = lords->getDictionary(i);
        if (!lord) continue;
        section.addRow(LordRow::create(*lord), 4);
        const Array* army = armies ? armies->getArray(i) : nullptr;
        if (Node* hero = army ? heroRow(*lord) : nullptr) section.addRow(hero);
        eachDictionary(army, [&](const Dictionary& row) {
            section.addRow(DetectArmyCell::create(row.getString("armyId"), row.getInt("count"), true));
        });
    }
}

void addTraps(DetectBgCell& section, const Dictionary& seen) {
    const Dictionary& fort = partOf(seen, "fort");
    section.setNumTitle(lang("105529"), totalOf(fort));
    eachDictionary(fort.getArray("forts"), [&](const Dictionary& trap) {
        section.addRow(TextRow::create(CCCommonUtils::getNameById(trap.getString("id")), countText(trap.getLong("num"), isAbout(fort))));
    });
}

// In two columns.
void addItems(DetectBgCell& section, const std::vector<Node*>& items) {
    for (size_t i = 0; i < items.size(); i += 2) section.addPair(items[i], i + 1 < items.size() ? items[i + 1] : nullptr, 4);
}

void addTurrets(DetectBgCell& section, const Dictionary& seen) {
    constexpr size_t kMost = 2;
    std::vector<Node*> turrets;
    const auto add = [&](const Dictionary& turret) {
        if (turrets.size() < kMost)
            turrets.push_back(
                MailItemCell::create(lang("108634") + countText(turret.getInt("level"), isAbout(turret)), "quest_Turret_icon1.png"));
    };
    if (const Dictionary* single = seen.getDictionary("tower")) add(*single);
    else eachDictionary(seen.getArray("tower"), add);
    addItems(section, turrets);
}

using Tapped = std::function<void()>;
void addKnowledge(DetectBgCell& section, const Array* list, const std::function<Tapped(const std::string& id)>& tapped = nullptr) {
    std::vector<Node*> items;
    eachDictionary(list, [&](const Dictionary& entry) {
        const std::string id = entry.getString("id");
        const std::string level = entry.has("level") ? "  " + lang("102272", entry.getInt("level")) : "";
        items.push_back(
            MailItemCell::create(CCCommonUtils::getNameById(id) + level, CCCommonUtils::getIcon(id), tapped ? tapped(id) : nullptr));
    });
    addItems(section, items);
}

// A tap shows the lord's tree.
void addAbilities(DetectBgCell& section, const Dictionary& seen) {
    Dictionary* lord = Dictionary::create();
    // Skills that belong to nobody are locked.
    lord->set("uuid", "scouted");
    lord->setObject(seen.getArray("ability"), "ability");
    const CCSafeObject<GeneralInfo> general = GeneralInfo::create(*lord);
    addKnowledge(section, seen.getArray("ability"), [general](const std::string& id) -> Tapped {
        return [general, id] { openSkillTree(general, id); };
    });
}

struct ScoutSection {
    const char* key;  // of what the scout has seen
    const char* title;
    void (*fill)(DetectBgCell& section, const Dictionary& seen);
};
constexpr ScoutSection scoutSections[] = {
    {"resource", "114126", addResources},
    {"resource", "102206", addWall},
    {"defence", "105530", addDefence},
    {"rein_about", "105531", addHelpers},
    {"fort", "105529", addTraps},
    {"tower", "102016", addTurrets},
    {"science", "report_sciences", [](DetectBgCell& section, const Dictionary& seen) { addKnowledge(section, seen.getArray("science")); }},
    {"talent", "report_talents", [](DetectBgCell& section, const Dictionary& seen) { addKnowledge(section, seen.getArray("talent")); }},
    {"ability", "105533", addAbilities},
};

bool hasPart(const Dictionary& seen, const ScoutSection& section) {
    if (section.fill == addWall) return seen.getDictionary("resource") && seen.getDictionary("resource")->has("cityDefValue");
    if (section.fill == addDefence && seen.getInt("pointType") == kTerritoryTile) return true;
    if (section.fill == addHelpers && seen.getArray("rein_about_detail")) return true;
    const Array* list = seen.getArray(section.key);
    return list ? list->count() > 0 : seen.getDictionary(section.key) != nullptr;
}

}

class DetectMailPopUpView : public ReportView {
public:
    static DetectMailPopUpView* create(MailInfo& mail) { return make<DetectMailPopUpView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "NEW_DetectViewCCB"); }

private:
    BIND_ALL(m_tipText, m_playHeadNode, m_noticeNode);
    bool isNotice() const { return m_info->type == mailType::scouted; }
    const Dictionary& seen() const { return *CCCommonUtils::castDict(m_info->detectReport); }
    const Dictionary* user() const { return seen().getDictionary("user"); }

    void fillHeader() override {
        m_shareBtn->setVisible(!isNotice());
        m_shareWorldBtn->setVisible(false);
        setTitleName(m_info->senderName.empty() ? lang("105513") : m_info->senderName);
        const bool isHold = isOneOf(m_info->pointType, {kThroneTile, kTrebuchetTile, kTerritoryTile});
        showEvent(isHold ? "Mail_darksoil.png" : "Mail_zhencha_succeed.png",
                  isNotice()                            ? m_info->title
                  : m_info->pointType == kTerritoryTile ? lang("115356")
                                                        : mailContents::byPlace(*m_info, "105708", "105709", "105527"),
                  isNotice() || !user() ? "" : lang("114101", faceOf(user()).nameWithTag()));
        if (user()) showPlace("", placeAt(user()->getInt("pointId"), user()->getInt("serverId")));
    }

    void fillReport() override {
        if (isNotice()) return addNotice();
        if (!user()) return addNote(lang("114005"));
        m_column.add(DetectPlayerInfoCell::create(*user()), 8);
        for (const ScoutSection& section : scoutSections)
            if (hasPart(seen(), section)) {
                DetectBgCell* cell = DetectBgCell::create(lang(section.title));
                section.fill(*cell, seen());
                m_column.add(cell, 10);
            }
    }

    void addNotice() {
        const LordFace scout{.uid = m_info->fromUid, .name = m_info->noticeTarget, .pic = m_info->pic, .picVer = m_info->picVer};
        PlayerHead::in(m_playHeadNode, scout, 92, {.tapped = [scout] {
                           if (scout.uid == player().uid) openProfile();
                           else if (!scout.uid.empty()) openPlayerMenu({.uid = scout.uid, .name = scout.name});
                       }});
        m_tipText->setString(m_info->showContent);
        m_column.add(m_noticeNode, 10);
    }

    void onShareClick() override {
        const LordFace lord = faceOf(user());
        shareReport(*m_info, {.post = 5, .text = lang("115297", lord.nameWithTag()), .textKey = "115297"}, m_shareBtn);
    }

    CCSafeObject<Node> m_playHeadNode, m_noticeNode;
    CCSafeObject<CCLabelVQ> m_tipText;
};

// What tells nothing more is a letter.
PopupBaseView* makeScoutReport(MailInfo& mail) {
    if (mail.type == mailType::scouted ? mail.itemIdFlag == 1 : mail.pointType == mailContents::kScoutingFailed) return nullptr;
    return DetectMailPopUpView::create(mail);
}
