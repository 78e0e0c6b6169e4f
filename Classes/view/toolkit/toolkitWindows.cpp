// The toolkit's own windows in the list of all windows, with sample data.
#include "Ext/GUI/Bars.h"
#include "Ext/GUI/CCEditText.h"
#include "Ext/GUI/CCFloatingText.h"
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/LabelType.h"
#include "Ext/GUI/NoticeBanner.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/RollingText.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/game/Carousel.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/GUI/game/FlyReward.h"
#include "Ext/GUI/game/GainHint.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/Features.h"
#include "controller/city/cityHooks.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "engine/scene/director.h"
#include "engine/text/rich_label.h"
#include "records/GlobalData.h"
#include "records/city/buildingTypes.h"
#include "records/items/itemIds.h"
#include "view/kit/GainAnimations.h"
#include "view/tutorial/HelpViews.h"

static std::string sampleText() { return lang("77100052"); }

static std::string longText() {
    std::string text;
    for (int i = 0; i < 8; ++i) text += lang("108629") + "\n";
    return text;
}

// What is no window itself, side by side in an empty one.
static PopupBaseView* shownTogether(std::initializer_list<std::pair<Node*, Vec2>> things) {
    auto* window = createNode<PopupBaseView>();
    window->setContentSize(Director::getInstance()->getWinSize());
    for (auto [node, place] : things) {
        if (!node) continue;
        CCSafeObject<Node> kept = node;
        node->removeFromParentAndCleanup(false);
        node->setPosition(place);
        window->addChild(node);
    }
    return asDialog(window);
}

static PopupBaseView* openBubbles() {
    auto bubble = [](int side, const char* key, float width) { return AllianceIntroTip::createAutoAdjust(side, lang(key), width); };
    auto* box = CCAutoTipsNode::create();
    box->setContent("[color=ff0b89ff]+12%[/color] " + lang("102163"));
    box->show({});
    // clang-format off
    return shownTogether({
        {bubble(kTipAbove, "104935", 300), {170, 680}}, {bubble(kTipBelow, "102163", 0), {500, 780}},
        {bubble(kTipRight, "170350", 360), {40, 560}},  {bubble(kTipLeft, "171000", 360), {600, 420}},
        {AllianceIntroTip::create(true, {-8, 56}, lang("107085")), {40, 200}},
        {box, {500, 260}}, {ToastView::create("200201", nullptr), {130, 20}},
    });
    // clang-format on
}

static Node* gainOf(const std::string& id) {
    Node* hint = FlyHint_new::create(
        {.icon = CCCommonUtils::getIcon(id), .nameText = CCCommonUtils::getNameById(id), .configId = id, .count = 1200});
    // On the screen, the next one would take its place.
    hint->removeFromParentAndCleanup(false);
    return hint;
}

static PopupBaseView* openGains() {
    return shownTogether(
        {{gainOf("107109"), {320, 740}}, {gainOf("107204"), {320, 530}}, {gainOf("107302"), {320, 320}}, {gainOf("108100"), {320, 110}}});
}

static PopupBaseView* openRewards() {
    Dictionary* reply = Dictionary::create();
    Array* list = Array::create();
    for (int item : {itemIds::kSpeedUp5m, itemIds::kSpeedUp15m, itemIds::kFuel1k}) {
        Dictionary *entry = Dictionary::create(), *value = Dictionary::create();
        value->set("itemId", item);
        value->set("rewardAdd", item % 1000);
        entry->setObject(value, "value");
        list->addObject(entry);
    }
    reply->setObject(list, "reward");
    PopupBaseView* window = shownTogether({});
    window->setModelLayerOpacity(0);
    FlyReward::create(reply);
    FlyRewardPic::addFlyRewardAnim("goods", {320, 200}, "ui_gold.png", 0);
    return window;
}

namespace {
struct SampleAmount : Node {
    bool init() override {
        Node *bar = Node::create(), *field = Node::create();
        bar->setContentSize({360, 40});
        field->setContentSize({150, 44});
        field->setPosition(400, -2);
        for (Node* part : {bar, field}) addChild(part);
        picker.make({bar, field}, nullptr);
        picker.setRange(1, 2500000);
        picker.setAmount(1250000);
        return true;
    }
    AmountPicker picker;
};
}

static PopupBaseView* openControls() {
    Node* sheets = Node::create();
    CCLoadSprite::autoDoResourceByCommonIndex(6, sheets);
    auto* stars = CCStarBar::createStarBar(5, true);
    stars->setProgress(3, 1, false);
    Sprite* fill = CCLoadSprite::createSprite("huadongtiao2.png");
    auto* track = CCLoadSprite::createScale9Sprite("progress_bg.png");
    track->setPreferredSize({fill->getContentSize().width + 8, fill->getContentSize().height + 8});
    auto* progress = CCProgressBar::create(fill, nullptr, track, fill->getContentSize());
    progress->setBarOff(4, 4);
    progress->changeProgressBar(fill->getContentSize().width * 0.6f);
    return shownTogether({
        {sheets, {}},
        {createNode<SampleAmount>(), {40, 700}},
        {stars, {180, 600}},
        {CheckBox::create(true, "bgKuang_3.png"), {520, 620}},
        {progress, {40, 530}},
        {WaitInterface::show(sheets, {}, {140, 140}, 64, 0), {520, 490}},
        {MailPaperList::create(200), {320, 400}},
        {MailPaperList::create(100, true), {320, 200}},
    });
}

static PopupBaseView* openHints() {
    auto* gains = FlyCBuildView::create();
    gains->onShowInfo(1200, 12840);
    const double soon = GlobalData::shared()->getExactTimeStamp() * 1000 + 400000;
    return shownTogether({
        {FlySystemUpdateHint::create(soon, true, "", kHintServerUpdate, ""), {320, 740}},
        {CCCommonUtils::flyHint("building_icon.png", lang("102163"), "#00FF00" + sampleText()), {320, 630}},
        {CCCommonUtils::flyHintNew("guide_messenger_icon.png", lang("102163"), sampleText()), {320, 510}},
        {FlyRollingText::create(sampleText(), 320, 24, {245, 233, 215}, 200, 0, "item200047.png"), {320, 420}},
        {gainOf("107000"), {320, 280}},
        {gains, {320, 100}},
    });
}

static PopupBaseView* openTexts() {
    const std::string link = " [u][color=ff0b89ff][link bg=00000000 bg_click=40ffffff]X:512 Y:77[/link][/color][/u] ";
    auto* mail =
        CCRichLabelTTF::create("[color=ffffb030]" + richText::escape("[link]Rex") + "[/color]: " + sampleText() + link + lang("104935"),
                               "Helvetica",
                               22,
                               {560, 0});
    mail->setLinkTarget(0, CallFunc::create([] { toast("102163"); }));
    auto* typed = CCLabelVQ::create("", 22, {560, 0});
    typed->setAnchorPoint({0, 1});
    typed->runAction(LabelType::create(2, lang("170350")));
    auto* paper = LayerColor::create({40, 44, 48}, 560, 100);
    auto* speech = CCRichText::create();
    speech->setPosition(280, 50);
    speech->createWithHighlightWithInterval(lang("104935") + " $" + lang("102163") + "$ " + lang("171000"), 0.1f, speech);
    paper->addChild(speech);
    auto* gain = CCFloatingText::create("+1,250", 32);
    gain->setFloatingType(kFloatGrowing);
    gain->startAnimation();
    auto* ticker =
        RollingText::create(Array::create({String::create(lang("170350")), String::create(lang("171000"))}), 560, kBoneColor, 22, false);
    return shownTogether({{mail, {320, 720}}, {typed, {40, 620}}, {paper, {40, 400}}, {ticker, {40, 340}}, {gain, {320, 240}}});
}

static PopupBaseView* openFields() {
    auto* message = InputFieldMultiLine::create({560, 48}, "UI_chat_text2.png", 24);
    message->setShowLineNum(3);
    message->setPlaceHolder(lang("105214"));
    return shownTogether({{CCEditText::create({560, 40}, "UI_chat_text2.png", false, true), {40, 760}},
                          {CCEditText::create({560, 160}, "queue_bg1.png", true, true), {40, 780}},
                          {message, {40, 320}}});
}

template <class Item> static Array* carouselItems(const char* picture) {
    Array* items = Array::create();
    for (int i = 0; i < 6; ++i) {
        auto* item = autoreleased(new Item);
        item->index = i;
        item->iconName = picture;
        item->isGray = i == 4;
        if constexpr (requires { item->armyId; }) item->armyId = std::to_string(107000 + i);
        items->addObject(item);
    }
    return items;
}

static PopupBaseView* openCarousels() {
    auto* heading = QJTotalTmpInfoCell::create(true);
    heading->updateTitelText(lang("102163"));
    return shownTogether({
        {heading, {10, 20}},
        {ArmyScrollView::create(carouselItems<Army>("icon_xianjing.png"), 2, 2, buildingIds::of(buildingTypes::kTrapWorks, 0)), {320, 170}},
        {ArcScrollView::create(carouselItems<ArcInfo>("building_icon.png"), 2, 2, kBuildCells), {320, 700}},
        {ArmyScrollView::create(carouselItems<Army>("ico107000_small.png"), 2, 2, buildingIds::of(buildingTypes::kInfantryBarracks, 0)),
         {320, 400}},
    });
}

constexpr WindowRow toolkitWindows[] = {
    {"Bubbles", openBubbles},
    {"Carousels", openCarousels},
    {"ConfirmDialogView",
     [] {
         auto* dialog = ConfirmDialogView::create(96500, 12400, 1200000, 800, 20, 1250, nullptr);
         dialog->addExtraRes(40, 888888);
         return asDialog(dialog);
     }},
    {"Controls", openControls},
    {"Fields", openFields},
    {"Gains", openGains},
    {"HelpPopupView",
     [] {
         auto* page = HelpPopupView::create();
         page->show(
             {{1000, "102104", "building_icon", true}, {1002, "102131", "icon_bubing", true}, {1003, "102163", "science_icon", false}},
             {{1005, "170650", "quest_icon_1", true, true}});
         return asDialog(page);
     }},
    {"HelpView", [] { return asDialog(HelpView::create()); }},
    {"Hints", openHints},
    {"Rewards", openRewards},
    {"Texts", openTexts},
    {"TipsGuideView", [] { return asDialog(TipsGuideView::create(lang("108784"))); }},
    {"TipsNewView", [] { return asDialog(TipsNewView::create(lang("170650"), lang("108629"))); }},
    {"TipsNewView.long", [] { return asDialog(TipsNewView::create(lang("170650"), longText(), TextHAlignment::left)); }},
    {"TipsView", [] { return asDialog(TipsView::create(lang("108784"))); }},
    {"TipsView.long", [] { return asDialog(TipsView::create(longText())); }},
    {"TipsVipView", [] { return asDialog(TipsVipView::create(lang("170650"), lang("108629"))); }},
    {"YesNoDialog", []() -> PopupBaseView* { return YesNoDialog::show(sampleText()); }},
    {"YesNoDialog.gold", []() -> PopupBaseView* { return YesNoDialog::show(sampleText(), nullptr, 1250); }},
    {"YesNoDialog.long",
     []() -> PopupBaseView* { return YesNoDialog::show(longText(), nullptr, 0, false, nullptr, CallFunc::create([] {})); }},
    {"YesNoDialog.lottery",
     []() -> PopupBaseView* { return YesNoDialog::lotteryShow(sampleText(), nullptr, 0, true, nullptr, nullptr, "x 500", "ui_food.png"); }},
    {"YesNoDialog.mute",
     []() -> PopupBaseView* {
         auto* dialog = YesNoDialog::show(sampleText());
         dialog->showMuteTimeNode();
         return dialog;
     }},
    {"YesNoDialog.net", []() -> PopupBaseView* { return YesNoDialog::showVariableTitle(sampleText(), nullptr, "", false, 90, true); }},
    {"YesNoDialog.queue",
     []() -> PopupBaseView* {
         const std::string job = lang("102104");
         return YesNoDialog::showQueueConfirm(sampleText(), nullptr, job.c_str(), job.c_str(), 500, 90000, lang("104903").c_str(), 12500);
     }},
    {"YesNoDialog.time",
     []() -> PopupBaseView* { return YesNoDialog::showTime(sampleText(), nullptr, 5000, lang("104903").c_str(), false, 10000, 300); }},
    {"YesNoDialog.two", []() -> PopupBaseView* { return YesNoDialog::marchAlertShow(sampleText(), nullptr, nullptr); }},
};

constexpr LogoutRow logouts[] = {{100, ExplainController::purgeData}, {100, [] { popups().clearPushPop(); }}};

void registerToolkitWindows() {
    features::add(logouts);
    features::add(toolkitWindows);
    cityHooks().showGains = [](const Dictionary& reply) { FlyReward::create(&reply); };
}
