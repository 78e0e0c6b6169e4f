// Choosing a portrait, and looking at another lord's.
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/account/UploadImageController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/GATrackingController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "lord.h"
#include "lordParts.h"
#include "lordWindows.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/lord/notices.h"
#include "view/kit/Pager.h"

struct Portrait {
    const char *pic, *figure;
};
constexpr Portrait portraits[] = {{"g044", "guide_infantry.png"},
                                  {"g026", "guide_allie.png"},
                                  {"g061", "portrait_g061.png"},
                                  {"g062", "portrait_g062.png"},
                                  {"g063", "portrait_g063.png"}};

static const Portrait* findPortrait(const std::string& pic) {
    return std::ranges::find(portraits, pic, [](const Portrait& portrait) { return std::string(portrait.pic); });
}

std::string portraitFigure(const std::string& pic) {
    const Portrait* found = findPortrait(pic);
    return found == std::end(portraits) ? "" : found->figure;
}

class GeneralCustomPicView : public PopupBaseView {  // where the photo comes from
public:
    static GeneralCustomPicView* create() { return make<GeneralCustomPicView>(); }
    bool init() override {
        if (!load("GeneralCustomPicView")) return false;
        closeOutside(m_touchNode);
        m_observers.on(notice::portraitUrlCame, [this] { closeSelf(); });
        return true;
    }

private:
    enum Source { album, camera };
    void onAlbumClick() { UploadImageController::shared()->onUploadImage(album); }
    void onCameraClick() { UploadImageController::shared()->onUploadImage(camera); }
    BIND_ALL(m_touchNode, onAlbumClick, onCameraClick);
    CCSafeObject<Node> m_touchNode;
    Observers m_observers{this};
};

class ChangePicPopupView : public PopupBaseView {
public:
    static ChangePicPopupView* create() { return make<ChangePicPopupView>(); }
    bool init() override {
        if (!load("GeneralPicCCB")) return false;
        closeOutside(m_bgColor);
        std::vector<std::string> pics;
        for (const Portrait& portrait : portraits) pics.emplace_back(portrait.pic);
        m_pages = Pager::create({.size = m_picNode->getContentSize(),
                                 .dotsY = -14,
                                 .makePage = [this](const std::string& pic) { return makePage(pic); },
                                 .shown = [this](const std::string&) { refreshView(); }});
        m_picNode->addChild(m_pages);
        m_observers.on(notice::portraitChanged, [this] { closeSelf(); });
        m_setUserPicBtn->setVisible(CCCommonUtils::mayUploadPictures());
        m_observers.on(notice::toolsChanged, [this] { refreshView(); });
        m_pages->show(pics, ownPic());
        CCCommonUtils::addGAEvent("GaEventChangeImage", "dhb_change_image", "");
        return true;
    }

    void onShown() override { refreshView(); }

    // Back from a photo of one's own it is free; else it takes the card, or its price.
    void onResetPicClick() {
        const std::string pic = m_pages->current();
        CCCommonUtils::addGAEvent("GaEventChangeImage", fmt::format("dhb_change_image_{}", findPortrait(pic) - portraits + 1), "");
        if (pic == ownPic() || hasCard()) return send(pic);
        const int price = CCCommonUtils::getGoldBuyItem(std::to_string(itemIds::kPortraitCard));
        askText(
            lang("105225", price),
            [this, pic, price] {
                if (player().gold < price) return void(YesNoDialog::gotoPayTips());
                send(pic);
            },
            price);
    }

    void onExit() override {
        data().headImageUploaded = false;
        PopupBaseView::onExit();
    }

private:
    BIND_ALL(m_bgColor, m_picNode, m_resetPicBtn, m_btnText, m_goldNum, m_goldIcon, m_setUserPicBtn,
             onResetPicClick, onSetUserPicClick);
    void onSetUserPicClick() {
        const double next = toDouble(UserDefault::getInstance().getStringForKey("nextUpdateHeadPicTime")) / 1000;
        if (const int left = int(next - data().getTimeStamp()); left > 0) YesNoDialog::showYesDialogWithTime("105769", left);
        else if (UploadImageController::isInReview()) tell("4100007");
        else openDialog(GeneralCustomPicView::create());
    }

    static std::string ownPic() { return CCCommonUtils::splitString(player().getPic(), ".")[0]; }
    static bool hasCard() { return tools().isHaveToolByID(itemIds::kPortraitCard); }

    Node* makePage(const std::string& pic) {
        Node* page = Node::create();
        page->setPosition(Vec2(m_picNode->getContentSize()) / 2);
        icon(page, portraitFigure(pic), 400);
        return page;
    }

    void refreshView() {
        CCCommonUtils::setButtonTitle(m_setUserPicBtn, lang(UploadImageController::isInReview() ? "4100006" : "4100000"));
        const bool isOwn = m_pages->current() == ownPic(), isOffered = !isOwn || player().isUseCustomPic(), costs = !isOwn && !hasCard();
        m_resetPicBtn->setVisible(isOffered);
        const float middle = m_bgColor->getContentSize().width / 2, apart = isOffered && m_setUserPicBtn->isVisible() ? 126 : 0;
        m_resetPicBtn->setPositionX(middle - apart);
        m_setUserPicBtn->setPositionX(middle + apart);
        m_btnText->setString(lang("104249"));
        m_goldNum->setVisible(costs);
        m_goldIcon->setVisible(costs);
        m_goldNum->setString(written::count(CCCommonUtils::getGoldBuyItem(std::to_string(itemIds::kPortraitCard))));
        m_btnText->setPositionY(m_resetPicBtn->getContentSize().height / 2 + (costs ? 14 : 0));
    }

    void send(const std::string& pic) {
        const bool usesCard = pic != ownPic() && hasCard();
        (new ChangePicCommand(pic))
            ->then([usesCard](const Dictionary&) {
                if (usesCard) tools().useTool(itemIds::kPortraitCard, 1, false);
            })
            ->sendAndRelease();
    }

    CCSafeObject<Node> m_bgColor, m_picNode, m_goldIcon;
    CCSafeObject<Pager> m_pages;
    CCSafeObject<ControlButton> m_resetPicBtn, m_setUserPicBtn;
    CCSafeObject<CCLabelVQ> m_btnText, m_goldNum;
    Observers m_observers{this};
};

PopupBaseView* openPortraits() { return asDialog(ChangePicPopupView::create()); }
PopupBaseView* openPhotoSources() { return asDialog(GeneralCustomPicView::create()); }

// --- another lord's, as large as the window

class HeadBigView : public PopupBaseView {
public:
    static HeadBigView* create(const LordFace& lord) { return make<HeadBigView>(lord); }
    using PopupBaseView::init;
    bool init(const LordFace& lord) {
        PopupBaseView::init();
        const Size window = Director::getInstance()->getWinSize();
        setContentSize(window);
        m_picture = Node::create();
        addChild(m_picture);
        PlayerHead::in(m_picture, lord, 92);
        m_picture->setPosition({80, window.height - 150});
        const float scale = window.width / 92 * 0.94f;
        m_picture->runAction(ScaleTo::create(0.5f, scale));
        m_picture->runAction(MoveTo::create(0.5f, {window.width / 2, window.height / 2}));
        m_moves.once(0.5f, [this] { m_mayClose = true; });
        return true;
    }
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch* touch, Event*) override {
        const Size window = getContentSize();
        const Rect square(0, (window.height - window.width) / 2, window.width, window.width);
        if (!m_mayClose || square.containsPoint(convertToNodeSpace(touch->getLocation()))) return;
        m_mayClose = false;
        m_picture->runAction(ScaleTo::create(0.5f, 1));
        m_picture->runAction(MoveTo::create(0.5f, {80, window.height - 150}));
        m_moves.once(0.5f, [this] { closeSelf(); });
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        setTouchEnabled(true);
    }

private:
    CCSafeObject<Node> m_picture;
    bool m_mayClose = false;
    Timer m_moves{this};
};

void openBigHead(const std::string& uid, const std::string& picture, int pictureVersion) {
    openDialog(HeadBigView::create({.uid = uid, .pic = picture, .picVer = pictureVersion}));
}
