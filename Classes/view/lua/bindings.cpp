// All of the game that scripts may call. The servers' scripts are written against these names and arguments: add, but change none.
#include "Ext/CCDevice.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/LocalTextController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/deviceUtils.h"
#include "Ext/utils/effectUtils.h"
#include "Ext/utils/pictureUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/core/GameController.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "controller/lua/LuaController.h"
#include "controller/lua/LuaPackage.h"
#include "controller/lua/RouteController.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/RescueController.h"
#include "engine/base/utf8.h"
#include "engine/lua/binder.h"
#include "records/GlobalData.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/events/ActivityEventObj.h"
#include "records/lua/scriptTexts.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/RefitState.h"
#include "services.h"
#include "view/hud/UIComponent.h"
#include "view/store/store.h"
#include "view/troops/InfoCellSprite.h"
#include "view/troops/troops.h"
#include "view/upgrade/UnlockViews.h"

using L = LuaController;
using Text = const std::string&;
namespace S = scriptServices;
namespace U = CCCommonUtils;

static const std::string kEmpty;

static PopupBaseView* window(Node* node) { return dynamic_cast<PopupBaseView*>(node); }

// One that hangs somewhere else can't be opened as well.
static PopupBaseView* unopened(Node* node) { return node && !node->getParent() ? window(node) : nullptr; }

static void bindHost(ScriptEngine& scripts) {
    bindClass<L>(scripts,
                 {.type = "LuaController", .base = "cc.Ref", .only = L::getInstance()},
                 {
                     {"getInstance", &L::getInstance},
                     {"new", &L::getInstance},  // a second one would hear every notification again

                     // host and package
                     {"canTranslate", &L::canTranslate},
                     {"changeUI", &L::changeUI, {0.}},
                     {"checkActLuaValid", &L::checkActLuaValid},
                     {"checkLuaValid", &L::checkLuaValid},
                     {"checkResValid", &L::checkResValid},
                     {"checkSkeletonFile", [](L& host, Text name) { return host.package().checkSkeletonFile(name); }},
                     {"downloadFinish", [](L& host) { host.package().downloadFinish(); }},
                     {"getLuaEncryptDownloadUrl", &LuaPackage::getLuaEncryptDownloadUrl},
                     {"getLuaViewVersion", &CCDevice::getVersionName},
                     {"initLua", &L::initLua},
                     {"pushResItemToVec", &L::pushResItemToVec, {kEmpty, kEmpty, kEmpty}},
                     {"unzipFinish", [](L& host) { host.package().unzipFinish(); }},

                     // messages
                     {"backCMD", &L::backCMD},
                     {"getCMDParams", &L::getCMDParams},
                     {"recvLuaNetMessage", &L::recvLuaNetMessage},
                     {"sendCMD", &L::sendCMD},
                     {"sendMsg", &L::sendMsg},

                     // chat notices
                     {"ChatNoticeInSceen", &L::ChatNoticeInSceen, {nullptr}},
                     {"ChatNoticeInView", &L::ChatNoticeInView, {nullptr}},
                     {"addChatNotice", &L::addChatNotice},
                     {"addSystemUpdate", &L::addSystemUpdate},
                     {"changeChatNotice", &L::changeChatNotice, {nullptr}},
                     {"clearChatNotice", &L::clearChatNotice},
                     {"closeChatNotice", [](L& host) { host.closeChatNotice(); }},
                     {"getChatNoticeContainer", &L::getChatNoticeContainer},
                     {"showSceneNotice", &L::showSceneNotice},
                 });
}

static void bindOffers(ScriptEngine& scripts) {
    bindClass<L>(scripts,
                 {"LuaController"},
                 {
                     {"addGoldExchangeViewByType", &L::addGoldExchangeViewByType},
                     {"backToExchange", &L::backToExchange},
                     {"callPayRandRackage", &L::callPayRandRackage},
                     {"callPayment", &L::callPayment},
                     {"callPaymentToFriend", &L::callPaymentToFriend},
                     {"canSendExchange", &L::canSendExchange, {0., false}},
                     {"createButtonGoldExchange", S::createButtonGoldExchange},
                     {"createExchangeAdvCell", &L::createExchangeAdvCell},
                     {"createExchangeIcon", &L::createExchangeIcon},
                     {"createExchangeRandIcon", &L::createExchangeRandIcon},
                     {"getActExcData", &L::getActExcData},
                     {"getAdvCell", &L::getAdvCell},
                     {"getAdvCellContainer", &L::getAdvCellContainer},
                     {"getGoldExchangeDataByType", &L::getGoldExchangeDataByType},
                     {"getIconContainer", &L::getIconContainer},
                     {"getIsPaying", &L::getIsPaying},
                     {"getRandPackage", &L::getRandPackage},
                     {"getSaleViewContainer", &L::getSaleViewContainer},
                     {"initExchangeGiftInfo", &L::initExchangeGiftInfo},
                     {"onBtnFree", &L::onBtnFree},
                     {"refreshRandView", &L::refreshRandView},
                     {"setIsPaying", &L::setIsPaying},
                     {"showDetailPopUpView", &L::showDetailPopUpView},
                     {"showDetailPopup", &L::showDetailPopup},
                     {"showExchangeSale", &L::showExchangeSale},
                     {"showGoldRandView", &L::showGoldRandView},
                     {"toSelectUser", &L::toSelectUser},
                     {"updateExchangeAdvCell", &L::updateExchangeAdvCell},
                     {"updateExchangeGiftInfo", &L::updateExchangeGiftInfo},
                     {"updateRandItem", &L::updateRandItem},

                     // events
                     {"createActivityAdCell", &L::createActivityAdCell},
                     {"createActivityListCellSprite", &L::createActivityListCellSprite},
                     {"createActivityRwdView", &L::createActivityRwdView},
                     {"createActivityView", &L::createActivityView},
                     {"showActRwdViewByActId", &L::showActRwdViewByActId},
                 });
}

static void bindTroops(ScriptEngine& scripts) {
    bindClass<L>(scripts,
                 {"LuaController"},
                 {
                     {"RescueCommand", &L::RescueCommand},
                     {"addArmyToRescue", &L::addArmyToRescue},
                     {"addSoldierInfoView", &L::addSoldierInfoView},
                     {"addSoldierSkillInfoPopUpView", [](int type, Text point) { openRefitSkill(type, toInt(point), false); }},
                     {"addSoldierSkillInfoPopUpView2", [](Text a, Text b, Text c, int) { openSkillTexts(a, b, c); }},
                     {"bIsHireArmyState", [] { return queues().bIsHireArmyState(); }},
                     {"getArmyInfoByArmyID", S::getArmyInfoByArmyID},
                     {"getBuildingInforByItemID", S::getBuildingInforByItemID},
                     {"getDiamondImm", &L::getDiamondImm},
                     {"getHireArmyShopData", [] { return toJson(hireArmyShop()); }},
                     {"getHireQueueInfo", S::getHireQueueInfo},
                     {"getResData", S::getResData},
                     {"getRescueINfoData", [] { return rescues().toJson(); }},
                     {"getSkillInfoBySoldierType",
                      [](int type, Text point) {
                          const SkillInfo* skill = refits().findSkill(type, toInt(point));
                          return skill ? skill->toJson() : "";
                      }},
                     {"getSoldierSpine", U::getSoldierSpine},
                     {"showAccView", &L::showAccView},
                     {"showAcceleratePropsView", &L::showAcceleratePropsView},
                     {"showAllHireSoldiers", &L::showAllHireSoldiers},
                     {"showButtonAndGold", &L::showButtonAndGold},
                     {"showHireArmyView", &L::showHireArmyView},
                     {"showRescueView", &L::showRescueView},
                 });
}

static void bindWindows(ScriptEngine& scripts) {
    const auto setTitle = [](Text title) {
        if (PopupBaseView* top = popups().getCurrentPopupView()) top->setTitleName(title);
    };
    bindClass<L>(
        scripts,
        {"LuaController"},
        {
            {"ShowResourceBar",
             [](bool show) {
                 if (UIComponent* hud = UIComponent::getInstance()) show ? hud->showResources() : hud->hideResources();
             }},
            {"addPopupInView",
             [](Node* node) {
                 if (unopened(node)) openPanel(window(node));
             }},
            {"addPopupView",
             [](Node* node) {
                 if (unopened(node)) openDialog(window(node));
             }},
            {"createPopupBaseView", S::createPopupBaseView},
            {"createPopupView", S::createPopupView},
            {"openBagView", [](int storeTab) { openStore(storeTab ? StoreTab::mall : StoreTab::bag); }},
            {"removeAllPopup", [] { closeAllWindows(); }},
            {"removeAllPopupView", [] { closeAllWindows(); }},
            {"removeLastPopup", [] { popups().removeLastPopupView(); }},
            {"removePopupView",
             [](Node* node) {
                 if (window(node)) popups().removePopupView(window(node));
             }},
            {"setPopupTitleName", setTitle},
            {"setTitleName", setTitle},
            {"showConfirmDialog", S::showConfirmDialog, {kEmpty, kEmpty, kEmpty, 0., 0.}},
            {"showHelpShiftFAQ", [](Text id) { U::showSingleFAQ(id); }},
            {"showTipsView",
             [](Text text, int align) { openDialog(TipsView::create(text, TextHAlignment(std::clamp(align, 0, 2)))); },
             {1.}},
            {"showToastDescription", S::showToastDescription, {nullptr, nullptr, kEmpty, kEmpty}, 1},
            {"showUpgradeUnlockDetailView", [](Text id) { openDialog(UpgradeUnlockDetailView::create(id, 0)); }},
            {"showUseResToolView", [](int resource) { openResourceItems(resource); }},
            {"showWaitInterface", [](Node* node) { return node ? game().showWaitInterface(node, 64) : nullptr; }},

            // drawing
            {"ShowInfoCellSprite",
             [](int badge, Text id, Text count, bool a, bool, int b) -> Node* {
                 return InfoCellSprite::create(badge, id, CC_CMDITOA(toLong(count)), a, false, b);
             }},
            {"addButtonLight", S::addButtonLight},
            {"addIconByType", S::addIconByType},
            {"addItemIcon", S::addItemIcon},
            {"addSkeletonAnimation", S::addSkeletonAnimation},
            {"autoDoResourceByCommonIndex", [](int index, Node& node) { CCLoadSprite::autoDoResourceByCommonIndex(index, &node); }},
            {"autoDoResourceByPath", [](Text path, Node& node) { CCLoadSprite::autoDoResourceByPath(path, &node); }},
            {"autoDoResourceEquipIcon",
             [](Node* node) {
                 if (node) CCLoadSprite::autoDoResourceEquipIcon(node);
             }},
            {"autoDoResourceItemIcon",
             [](Node* node) {
                 if (node) CCLoadSprite::autoDoResourceItemIcon(node);
             }},
            {"createGoodsIcon", S::createGoodsIcon},
            {"createParticleForLua", [](Text name) { return ParticleController::createParticleForLua(name, false); }},
            {"createScale9Sprite", &CCLoadSprite::createScale9Sprite},
            {"createSprite", [](Text frame) { return CCLoadSprite::createSprite(frame); }},
            {"doResourceByCommonIndex", &CCLoadSprite::doResourceByCommonIndex},
            {"getPlayerCountryFlag", S::getPlayerCountryFlag, {nullptr}},
            {"setButtonTitle",
             [](Node* node, Text title) {
                 if (auto* button = dynamic_cast<ControlButton*>(node)) U::setButtonTitle(button, title);
             }},
            {"setSpriteGray",
             [](Sprite* sprite, bool gray) {
                 if (sprite) U::setSpriteGray(sprite, gray);
             }},
        });
}

static void bindData(ScriptEngine& scripts) {
    bindClass<L>(scripts,
                 {"LuaController"},
                 {
                     // texts
                     {"getCMDLang", [](Text number) { return CC_CMDITOA(toLong(number)); }},
                     {"getDollarString", [](Text dollar, Text productId) { return PayController::getDollarText(dollar, productId); }},
                     {"getLang", S::getLang, {false}},
                     {"getLang1", [](Text key, Text argument) { return lang(key, argument); }},
                     {"getLanguage", [] { return LocalTextController::shared()->getLanguageFileName(); }},
                     {"getObjectType", S::getObjectType},
                     {"getPlatform", [] { return data().publishRegion; }},
                     {"getPlayerCountryName", S::getPlayerCountryName},
                     {"getSECLang", [](int seconds) { return CC_SECTOA(seconds); }},
                     {"getStringLength", [](Text text) { return countUtf8(text); }},
                     {"getUTF8SubString",
                      [](Text text, int from, int to) {
                          return U::subStrByUtf8(text, from, int(std::clamp<long long>(1LL + to - from, 0, INT_MAX)));
                      }},
                     {"getXMLData", U::getPropById},

                     // the game
                     {"flyHint", [](Text icon, Text title, Text content) { U::flyHint(icon, title, content); }},
                     {"flyText", [](Text text) { U::flyText(text); }},
                     {"getGoodsInfo", S::getGoodsInfo},
                     {"getResGlodByType", U::getResGlodByType},
                     {"getResourceNameByType", U::getResourceNameByType},
                     {"getTimeStamp", [] { return data().getTimeStamp(); }},
                     {"getToolInfoById", [](Text id) { return tools().getToolInfoById(toInt(id)).toJson(); }},
                     {"getWorldTime", [] { return data().getWorldTime(); }},
                     {"isGM", [] { return player().isGameMaster(); }},
                     {"isPad", U::isPad},
                     {"playEffects", [](Text name) { sounds().playEffects(name); }},
                     {"retReward", [](Array* rewards) { return rewards ? rewarder().retReward(rewards, true, false) : ""; }},
                 });
}

// Scripts hold counted objects only: this one stands for a manager that is none.
template <class Manager> struct Handle : Ref {
    static Handle* get() {
        static Handle* only = new Handle;
        return only;
    }
};

static void bindOthers(ScriptEngine& scripts) {
    using Bus = Handle<CCSafeNotificationCenter>;
    bindClass<Bus>(
        scripts,
        {.type = "cc.CCSafeNotificationCenter", .base = "cc.Ref", .global = true},
        {
            {"new", &Bus::get},
            {"postNotification",
             [](Bus&, Text name, Ref* object) {
                 // With a file of the player's, which would then be sent to whoever sent the script.
                 if (name != notice::portraitUrlCame) postNotification(name, object);
             },
             {nullptr}},
            {"purgeNotificationCenter", &CCSafeNotificationCenter::purgeNotificationCenter},
            {"removeObserver", [](Bus&, Ref* target, Text name) { CCSafeNotificationCenter::getInstance()->removeObserver(target, name); }},
            {"sharedNotificationCenter", &Bus::get},
        });
    using E = ActivityEventObj;
    bindClass<E>(scripts,
                 {"ActivityEventObj", "cc.Ref"},
                 {
                     {"create", &E::create},
                     {"getReward", &E::getReward},
                     {"parse", &E::parse},
                     {"setReward", &E::setReward},
                     {"toDic", &E::toDic},
                 });
    bindClass<CCFlagWaveSprite>(scripts,
                                {.type = "cc.CCFlagWaveSprite", .base = "cc.Sprite", .global = true},
                                {
                                    {"create", [](SpriteFrame* frame) { return frame ? CCFlagWaveSprite::create(frame) : nullptr; }},
                                });
    using Routes = Handle<RouteController>;
    bindClass<Routes>(
        scripts,
        {"RouteController", "cc.Ref"},
        {
            {"getInst", &Routes::get},
            {"getMgr",
             [](Routes&, Text name, Text method, Text argument) { return RouteController::getInst()->getMgr_Cpp(name, method, argument); }},
        });

    // The handler hears the phase, "began", "moved", "ended" or "cancelled", and the point; that of keys the code of one that is released.
    using Ear = CCVQTouchNode;
    bindClass<Ear>(
        scripts,
        {"cc.CCVQTouchNode", "cc.Node"},
        {
            {"create", [] { return createNode<Ear>(); }},
            {"registerScriptKeypadHandler",
             [](Ear& node, ScriptFunction heard) { ScriptEngine::getInstance()->setHandler(&node, ScriptEngine::key, heard); }},
            {"registerScriptTouchHandler",
             [](Ear& node, ScriptFunction heard) { ScriptEngine::getInstance()->setHandler(&node, ScriptEngine::touch, heard); },
             {},
             3},
            {"setKeyboardEnabled", [](Ear& node, bool enabled) { node.setKeyboardEnabled(enabled); }},
            {"setLua", &Ear::setLua},
            {"setSwallowsTouches", [](Ear& node, bool swallow) { node.setSwallowsTouches(swallow); }},
            {"setTouchEnabled", [](Ear& node, bool enabled) { node.setTouchEnabled(enabled); }},
            {"unregisterScriptTouchHandler", [](Ear& node) { ScriptEngine::getInstance()->setHandler(&node, ScriptEngine::touch, {}); }},
        });
    uiHooks().scriptTouch = [](Node* node, int phase, Touch* touch, Event*) {
        static const std::string phases[] = {"began", "moved", "ended", "cancelled"};
        const CCSafeObject<Node> kept = node;
        ScriptEngine::getInstance()->handler(
            node, ScriptEngine::touch)({phases[phase], double(touch->getLocation().x), double(touch->getLocation().y)});
    };
    uiHooks().scriptKey = [](Node* node, int key) {
        const CCSafeObject<Node> kept = node;
        ScriptEngine::getInstance()->handler(node, ScriptEngine::key)({double(key)});
    };

    bindClass<PopupBaseView>(
        scripts,
        {"cc.PopupBaseView", "cc.CCVQTouchNode"},
        {
            {"closeOutside", [](PopupBaseView& view, Node& plate) { view.closeOutside(&plate); }},
            {"closeSelf", &PopupBaseView::closeSelf},
            {"onShown",
             [](PopupBaseView& view, ScriptFunction heard) { ScriptEngine::getInstance()->setHandler(&view, ScriptEngine::shown, heard); }},
            {"setTitleName", &PopupBaseView::setTitleName},
        });
    bindClass<void>(
        scripts, {"cc.Layout"}, {{"load", [](Text name) { return CCBLoadFile(name.c_str()); }}});  // members are found by their names
}

void registerScriptBindings(ScriptEngine& scripts) {
    for (auto bind : {bindHost, bindOffers, bindTroops, bindWindows, bindData, bindOthers}) bind(scripts);
}
