// What a new level of the headquarters brings: buildings, resources, and a thing or two that is in the bag by now.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "cityviews.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/core/SceneController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "view/account/account.h"
#include "view/kit/kit.h"
#include "view/social/social.h"

namespace {
struct LevelNews {
    enum Kind { building = 1, novelty = 2 };  // other kinds are things, with their count
    int id = 0, kind = 0, count = 0;
    std::string picture, name, description;  // text keys
};

std::vector<LevelNews> newsOf(int mainLevel) {
    std::vector<LevelNews> all;
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("unlock")) {
        const Dictionary& record = *CCCommonUtils::castDict(entry);
        if (record.getInt("level") != mainLevel) continue;
        const auto texts = CCCommonUtils::splitString(record.getString("dialog"), ";");
        all.push_back({record.getInt("itemid"),
                       record.getInt("type"),
                       record.getInt("num"),
                       record.getString("item"),
                       texts.empty() ? "" : texts[0],
                       texts.size() < 2 ? "" : texts[1]});
    }
    return all;
}
}

class FortUpRewardItem : public LayoutCell<FortUpRewardItem> {
public:
    bool init() override { return load("FortUpRewardItem"); }
    void setData(const LevelNews& news);

private:
    BIND_ALL(_imgItem, _imgItemBG, _node, _lab_title);
    CCSafeObject<Sprite> _imgItem, _imgItemBG;
    CCSafeObject<Node> _node;
    CCSafeObject<CCLabelVQ> _lab_title;
};

void FortUpRewardItem::setData(const LevelNews& news) {
    constexpr float kSize = 120;
    const bool isBuilding = news.kind == LevelNews::building, isNew = isBuilding || news.kind == LevelNews::novelty;
    _imgItem->setVisible(!isBuilding);
    _imgItemBG->setVisible(!isBuilding);
    _lab_title->setString(isNew ? lang("103767") : fmt::format("+{}", news.count));
    _node->removeAllChildren();
    if (isBuilding) icon(_node, news.picture.empty() ? buildingPicture(news.id) : news.picture + "_2_1.png", kSize);
    else if (news.id <= 9) icon(_node, CCCommonUtils::getResourceIconByType(news.id), kSize);
    else ItemCell::in(_node, Reward::item(news.id, 0), kSize, {.tip = false});
}

class FortUpReward : public PopupBaseView {
public:
    static FortUpReward* create(int mainLevel) { return make<FortUpReward>(mainLevel); }
    using PopupBaseView::init;
    bool init(int mainLevel);

private:
    BIND_ALL(_lab_title, _lab_reward, _infoName, _infoDes, _btn_close, _btn_enter, _itemList, _infoNode, _bg, onBtnClose, onBtnEnter);
    void onBtnClose() { closeSelf(); }
    void onBtnEnter() { closeSelf(); }
    void explain(const LevelNews& news) {
        showInfo(true);
        _infoName->setString(lang(news.name));
        _infoDes->setString(lang(news.description));
    }
    void showInfo(bool shown) {
        for (Node* node : {_infoNode.get(), m_cover}) node->setVisible(shown);
    }
    std::vector<LevelNews> m_news;
    Node* m_cover = nullptr;  // over all: while the explanation shows, the next tap only hides it
    CCSafeObject<CCLabelVQ> _lab_title, _lab_reward, _infoName, _infoDes;
    CCSafeObject<ControlButton> _btn_close, _btn_enter;
    CCSafeObject<Node> _itemList, _infoNode, _bg;
    ListOf<FortUpRewardItem> m_list;
};

bool FortUpReward::init(int mainLevel) {
    m_news = newsOf(mainLevel);
    if (m_news.empty() || !load("FortUpReward", {common(4), common(605), itemIcons()})) return false;
    _lab_title->setString(lang("20000224"));
    _lab_reward->setString(lang("20000225", mainLevel));
    CCCommonUtils::setButtonTitle(_btn_enter, lang("2000352"));
    m_list.make(_itemList, {145, 130}, [this](int index) { explain(m_news[index]); }, {.columns = 3});
    m_list.show(m_news);
    TapArea* cover = TapArea::over(this, {-Vec2(window()), window() * 3}, [this] { showInfo(false); });
    cover->setSwallowsTouches(true);
    m_cover = cover;
    showInfo(false);
    closeOutside(_bg);
    return true;
}

PopupBaseView* openLevelNews(int mainLevel) { return asDialog(FortUpReward::create(mainLevel)); }

void levelReached(int mainLevel) {
    data().fortUpRewardLevel = mainLevel;
    tellLevelNews();
}

// This phone remembers up to which level it has told him: what came while he was away is told when he is back. Where it knows nothing, it
// begins in silence.
static void recallLevelNews() {
    const std::string key = player().uid + "toldMainLevel";
    const int told = settings().getIntegerForKey(key), level = buildings().getMainCityLv();
    if (told == level) return;
    if (told > 0 && told < level) data().fortUpRewardLevel = level;
    settings().setIntegerForKey(key, level);
    settings().flush();
}

void tellLevelNews() {
    if (sceneSwitch().currentSceneId != kCityScene) return;
    const int reached = data().fortUpRewardLevel;  // 0: while he was away, which only has its news
    recallLevelNews();
    const int level = std::exchange(data().fortUpRewardLevel, 0);
    if (level <= 0) return;
    if (reached == 0) settings().setBoolForKey("AccountBindPopUp", false);  // how to keep the game safe is told once for each level
    FortUpReward* window = FortUpReward::create(level);
    if (popups().pushPop(window, isInTutorial())) popups().addPopupView(window, false, true, true);
    askToLink(reached);
    askForRating(reached);
}
