#pragma once
// The whole game with its HUD, which a test fills with something to show.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/chat/ChatController.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/quests/QuestController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "engine/base/clock.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/mail/MailInfo.h"
#include "records/mail/MailState.h"
#include "records/payment/StoreState.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "view/hud/UIComponent.h"
#include "view/hud/UIComponentView.h"
#include "view/hud/hudIcons.h"

using Texts = std::vector<std::string>;
constexpr int kDepot = 404000007;

inline PlayerInfo& me() { return *data().playerInfo; }
inline UIComponent& hud() { return *UIComponent::getInstance(); }
inline Node* part(const std::string& name) {
    Node* node = hud().findByName(name);
    REQUIRE_MESSAGE(node, name);
    return node;
}
inline bool shown(const std::string& name) { return part(name)->hasVisibleParents(); }
inline std::string textIn(const std::string& name) { return textOf(part(name)); }

inline void collect(Node* node, std::vector<CCSafeObject<Node>>& all) {
    all.emplace_back(node);
    for (auto& child : node->getChildren()) collect(child, all);
}
inline std::vector<CCSafeObject<Node>> below(Node* node) {
    std::vector<CCSafeObject<Node>> all;
    collect(node, all);
    return all;
}
inline Texts textsBelow(Node* node, const std::string& ofClass = "") {
    Texts texts;
    for (Node* each : below(node))
        if (!textOf(each).empty() && (ofClass.empty() || classOf(each->getParent()) == ofClass)) texts.push_back(textOf(each));
    return texts;
}

inline Dictionary* dict(std::initializer_list<std::pair<const char*, std::string>> entries) {
    Dictionary* result = Dictionary::create();
    for (auto& [key, value] : entries) result->set(key, value);
    return result;
}

inline void touch(TouchPhase phase, Vec2 point) { EventDispatcher::getInstance().dispatchTouches(phase, {{0, point}}); }
inline void finger(TouchPhase phase, Vec2 point) {  // not in the moment after a window has closed
    while (popups().isResting(point)) gameClock::step(0.1);
    touch(phase, point);
}
inline void tapAt(Vec2 point, Vec2 moved = {}, TouchPhase end = TouchPhase::ended) {
    finger(TouchPhase::began, point);
    finger(TouchPhase::moved, point + moved);
    finger(end, point + moved);
}

inline PopupBaseView* panel(const std::string& title, std::optional<HudMode> mode = {}) {
    PopupBaseView* view = PopupBaseView::create();
    view->init();
    view->hudRecord() = {.mode = mode, .title = title};
    return view;
}

inline Node* disc(const char* frame) {
    Node* node = Node::create();
    node->setContentSize({120, 120});
    for (auto [name, size] : {std::pair("hud_queue.png", 106), std::pair(frame, 72)}) {
        Sprite* sprite = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(name), size, true);
        sprite->setPosition(60, 60);
        node->addChild(sprite);
    }
    return node;
}

inline constexpr SceneRow emptyBattle[] = {
    {kReplayScene, [](const SceneRequest&) -> Node* { return Layer::create(); }, false, true, nullptr}};

struct Incoming {
    int type = 0;
    double arrival = 4e9;
    bool ally = false, ignored = false;
    double zombiePower = 0;
};

// Without event icons and offers; `fill` gives each part of the HUD something to show.
struct Hud : Game {
    explicit Hud(const Start& start = {.level = 12}) : Game(start) {
        storeState().goldExchangeMap.clear();
        rebuild();
        log.take();
    }
    ~Hud() {
        hudIcons() = icons;
        SceneController::getInstance()->removeGUI();
    }

    void rebuild() {
        SceneController::getInstance()->removeGUI();
        SceneController::getInstance()->addGUI();
        wait(0.1);
    }
    void goTo(int scene) {
        features::add(emptyBattle);
        SceneController::getInstance()->gotoScene(scene);
        wait(3);
        REQUIRE(SceneController::getInstance()->currentSceneId == scene);
    }
    auto note(const std::string& what) {
        return [this, what](auto&&...) { calls.push_back(what); };
    }
    void listen(const char* name) {
        CCSafeNotificationCenter::getInstance()->add(
            ear,
            [this, name](Ref* object) {
                auto* text = dynamic_cast<String*>(object);
                calls.push_back(text ? text->str() : name);
            },
            name);
    }
    Texts taken() { return std::exchange(calls, {}); }
    Texts warnings() {  // those since the last time
        Texts lines = log.take();
        std::erase_if(lines, [](const std::string& line) { return line.starts_with("no sheet"); });  // the empty battle has none of its own
        return lines;
    }
    Texts opened() {  // the same, and the window on top
        if (PopupBaseView* window = popups().getCurrentPopupView())
            calls.push_back(window->getName().substr(window->getName().rfind(':') + 1));  // the class, without its namespace
        closeAllWindows();
        return taken();
    }
    void addIcon(int type, const char* frame = "gift0001.png") {
        hudIcons()[type] = {[frame] { return disc(frame); }, note("icon " + std::to_string(type))};
    }

    void fill() {
        giveQuest("2200101", QuestInfo::kOpen);
        data().taskPhone = false;
        say({{"type", "0"}, {"senderName", "Mara"}, {"asn", "RVN"}, {"vip", "3"}, {"msg", "Rally at the old bridge"}});
        say({{"type", "2"}, {"senderName", "Olek"}, {"msg", "Need help"}});
        ToolController::getInstance()->addToNewGoodsList(itemIds::kSpeedUp5m);
        world().resetStaime(40, worldNow());
        data().publishRegion = "market_global";
        data().newPlayerGuideSwitch = true;
        rebuild();
    }

    static void say(std::map<std::string, std::string> line) {
        static int number = 0;
        Dictionary* dict = Dictionary::create();
        for (auto& [key, value] : line) dict->set(key, value);
        dict->set("seqId", ++number);
        chats().receiveChat(*dict);
    }
    // The only one of the main line, beside two finished ones; it leads to the choice of a name.
    void giveQuest(const std::string& id, int state) {
        quests().inChapter = false;
        quests().currentQuests.clear();
        for (const char* finished : {"a", "b"}) {
            auto listed = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
            listed->type = QuestInfo::kListed;
            listed->order2 = 1;
            listed->state = QuestInfo::kComplete;
            quests().currentQuests[finished] = listed;
        }
        auto next = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
        next->id = id;
        next->nameKey = "521414000";
        next->para2 = 5;
        next->hasTarget = true;
        next->type = QuestInfo::kMain;
        next->order = 1;
        next->gotype = 5;
        next->state = state;
        quests().allQuests[id] = quests().currentQuests[id] = next;
        quest = next;
    }

    void joinAlliance() {
        me().allianceId = "7";
        me().allianceInfo->leaderName = "Mara";
    }
    void invite(const std::string& uid, int deal, bool tells = true) {
        MailInfo* mail = autoreleased(new MailInfo);
        mail->uid = uid;
        mail->type = 17;
        mail->deal = deal;
        mail->alliance = "Ravens" + uid;
        mail->curMember = 42;
        mail->pic = "g026";
        mailState().mailMap[uid] = mail;
        if (tells) postNotification("mailListChange");
    }

    std::map<int, HudIcon> icons = std::exchange(hudIcons(), {});
    Texts calls;
    Logged log{LogLevel::warn};
    CCSafeObject<Ref> ear = Dictionary::create();
    QuestInfo* quest = nullptr;
    void sendMarches(const std::vector<Incoming>& marches) {
        me().allianceId = "1";
        me().allianceInfo->abbr = "OWN";
        enemyInfo().enemies.clear();
        for (const Incoming& march : marches) {
            EnemyInfo& enemy = enemyInfo().enemies.emplace_back(*Dictionary::create());
            enemy.uuid = march.ignored ? "ignored" : "seen";
            enemy.allianceTag = march.ally ? "OWN" : "";
            enemy.type = march.type;
            enemy.arrival = march.arrival;
            enemy.zombieTotalPower = march.zombiePower;
        }
        enemyInfo().onIgnoreEnemy("ignored");
    }
};
