// From one chapter to the next: the rewards under fireworks, the picture with its story, and the phone call after the last one.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/ScreenCover.h"
#include "Ext/GUI/levels.h"
#include "controller/core/SceneController.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/director.h"
#include "questKit.h"
#include "questWindows.h"
#include "quests.h"
#include "view/hud/UIComponent.h"
#include "view/items/itemWindows.h"

// --- the rewards

class FreeBuildChapterRewardView : public PopupBaseView {
public:
    static FreeBuildChapterRewardView* create(const Rewards& rewards) { return make<FreeBuildChapterRewardView>(rewards); }
    using PopupBaseView::init;
    bool init(const Rewards& rewards) {
        if (!load("ChapterUpgradeView", {itemIcons()})) return false;
        m_nameLabel->setString(lang("137452"));
        const GridLook look{.size = 110, .gap = 26, .centred = true, .item = {.named = true, .tip = false}};
        m_grid = RewardGrid::in(m_rewardlist, rewards, look);
        const Size area = m_rewardlist->getContentSize();
        const float end = m_rewardlist->getPositionY() + area.height / 2 - RewardGrid::heightOf(rewards.size(), area.width, look);
        m_tapLabel->setPositionY(end - 30);
        setModelLayerTouchCallback([this](Touch*) { leave(); });
        return true;
    }
    void onShown() override {
        ParticleController::initParticle();
        ParticleController::burst(m_LvAnimNode, "Capacity_", 3);
        ParticleController::burst(m_hatAnimNode, "LevelUp_", 9);
        sounds().playEffects("ui_levelup");
        addFireworks(this, 0.2f, 0.35f);
    }
    void onNewLogin() override {}
    bool onBackKey() override {
        leave();
        return true;
    }

private:
    BIND_ALL(m_nameLabel, m_tapLabel, m_rewardlist, m_LvAnimNode, m_hatAnimNode);

    void leave() {
        if (std::exchange(m_leaves, true)) return;
        m_grid->fly();
        sounds().playEffects("ui_collect");
        if (quests().inChapter && !quests().hasNextChapter) return closeSelf();
        setVisible(false);  // they fly below windows and the phone call, and have landed by then
        m_next.once(1.5f, [this] {
            if (quests().inChapter) openChapterPicture();
            closeSelf();
        });
    }

    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        UIComponent* hud = UIComponent::getInstance();
        if (hud && !quests().inChapter) hud->telephoneShowAni();  // that was the last one
    }

    CCSafeObject<RewardGrid> m_grid;
    bool m_leaves = false;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_tapLabel;
    CCSafeObject<Node> m_rewardlist, m_LvAnimNode, m_hatAnimNode;
    Timer m_next{this};
};

PopupBaseView* openChapterReward(const Rewards& rewards) { return asDialog(FreeBuildChapterRewardView::create(rewards)); }

// --- the picture

class FreeBuildChapterTaskPicture : public PopupBaseView {
public:
    static FreeBuildChapterTaskPicture* create() { return make<FreeBuildChapterTaskPicture>(); }
    bool init() override {
        if (!PopupBaseView::init()) return false;
        CCLoadSprite::autoDoResourceByCommonIndex(kPictures, this);
        setCascadeOpacityEnabled(true);
        const Size window = Director::getInstance()->getWinSize();
        setContentSize(window);
        addGround(window);
        m_lines.push_back(addLine(getChapterName(), 50, window.height - 50));
        float y = window.height - 230;
        for (const std::string& line : CCCommonUtils::splitString(getChapterDes(), "\n")) {
            m_lines.push_back(addLine(line, 36, y));
            y -= std::trunc(m_lines.back()->getContentSize().height + 40);
        }
        addHint(window);
        setTouchEnabled(true);
        return true;
    }
    void onShown() override {
        float delay = 1.6f;  // the picture comes to rest first
        for (CCLabelVQ* line : m_lines) {
            line->runAction(Sequence::create(DelayTime::create(delay), FadeIn::create(1)));
            delay = line == m_lines[0] ? 3 : delay + 1.5f;
        }
        m_step.once(delay, [this] {
            sounds().stopAllEffects();
            m_told = true;
            m_step.once(4, [this] { closePopup(); });
        });
    }
    void onNewLogin() override {}
    void onExit() override {
        sounds().stopAllEffects();
        PopupBaseView::onExit();
    }
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override { closePopup(); }
    bool onBackKey() override {
        closePopup();
        return true;
    }

private:
    static constexpr int kPictures = 103;

    static std::string chapterId() { return quests().chapterId.empty() ? "1" : quests().chapterId; }
    static std::string getChapterName() {
        const Dictionary* record = quests().chapterRecord(chapterId());
        return record ? lang("83300058", chapterId()) + "\n" + lang(record->getString("name")) : "";
    }
    static std::string getChapterDes() {
        constexpr const char* stories[] = {"83400051", "83400052", "83400053", "83400054", "83400055", "83400056"};
        const size_t number = std::strtoul(chapterId().c_str(), nullptr, 10);
        return number >= 1 && number <= std::size(stories) ? lang(stories[number - 1]) : "";
    }

    void addGround(Size window) {
        Sprite* ground = CCLoadSprite::createSprite("Free_chapterBg01.png");
        const Size size = ground->getContentSize();
        const float scale = std::max(window.width / size.width, window.height / size.height);
        ground->setAnchorPoint({0.5f, 1});  // the lines stand in the smoke above
        ground->setPosition(window.width / 2, window.height);
        ground->setScale(1.2f * scale);
        ground->runAction(ScaleTo::create(1.5f, scale));
        addChild(ground);
    }
    CCLabelVQ* addLine(const std::string& text, float font, float top) {
        CCLabelVQ* line = CCLabelVQ::create(text, font);
        line->setDimensions({560, 0});
        line->setAnchorPoint({0, 1});
        line->setPosition(40, top);
        line->setColor({209, 204, 190});
        line->setOpacity(0);
        addChild(line, 1);
        return line;
    }
    void addHint(Size window) {
        Sprite* arrow = CCLoadSprite::createSprite("chapter_continue.png");
        arrow->setPosition(window.width - 100, window.height - 100);
        arrow->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
        addChild(arrow, 1);
        addText(this, "hint", {window.width - 100, window.height - 150}, {.font = 24, .color = {0, 255, 0}, .anchor = 0.5f, .max = 190})
            ->setString(lang("107535"));
    }

    // The first tap shows the whole story, the next one leaves it.
    void closePopup() {
        if (m_leaves) return;
        if (m_told || std::exchange(m_tapped, true)) return leave();
        for (CCLabelVQ* line : m_lines) {
            line->stopAllActions();
            line->setOpacity(255);
        }
        m_step.once(4, [this] { leave(); });
    }

    void leave() {
        m_leaves = true;
        setTouchEnabled(false);
        auto* dark = LayerColor::create({0, 0, 0, 0});
        addChild(dark, 2);
        dark->runAction(FadeTo::create(1, 200));
        m_step.once(1, [this] {
            if (quests().inChapter && chapterId() != "1") openChapter();
            closeSelf();
        });
    }

    std::vector<CCLabelVQ*> m_lines;  // children: the title first
    bool m_told = false, m_tapped = false, m_leaves = false;
    Timer m_step{this};
};

PopupBaseView* openChapterPicture() { return asDialog(FreeBuildChapterTaskPicture::create()); }

// --- the phone call

class TaskAnimation : public PopupBaseView {
public:
    static TaskAnimation* create(std::function<void()> then) { return make<TaskAnimation>(std::move(then)); }
    using PopupBaseView::init;
    bool init(std::function<void()> then) {
        if (!load("TaskAnimation")) return false;
        m_then = std::move(then);
        play("FadeIn", [this] {
            m_state = kRings;
            m_btnOK->setVisible(true);
            m_labOK->setString(lang("107533"));
            play("Loop");
            sounds().playEffects("phone_call");
            m_ringing.every(4, [] { sounds().playEffects("phone_call"); });
        });
        return true;
    }

private:
    BIND_ALL(m_labDes, m_btnOK, m_labOK, onBtnOKClicked);

    void onBtnOKClicked() {
        if (m_state == kRings) {
            m_state = kAnswered;
            m_labOK->setString(lang("107534"));
            m_labDes->setVisible(true);
            play("MoveLeft", [this] { m_ringing.stop(); });
        } else if (m_state == kAnswered) ++m_line;
        else return;
        showDes();
    }

    void showDes() {
        constexpr const char* story[] = {"107530", "107531", "107532"};
        if (m_line >= std::size(story)) return animationDone();
        if (m_line + 1 == std::size(story)) m_labOK->setString(lang("77330067"));
        m_labDes->stopAllActions();
        m_labDes->setString(lang(story[m_line]));
        m_labDes->setOpacity(0);
        m_labDes->runAction(FadeIn::create(0.1f));
    }

    void animationDone() {
        const CCSafeObject<Node> kept = this;
        if (const auto then = std::exchange(m_then, nullptr)) then();
        removeFromParent();
    }

    enum { kComesIn, kRings, kAnswered } m_state = kComesIn;
    size_t m_line = 0;
    std::function<void()> m_then;
    CCSafeObject<CCLabelVQ> m_labDes, m_labOK;
    CCSafeObject<ControlButton> m_btnOK;
    Timer m_ringing{this};
    ScreenCover m_cover{this, [this] { onBtnOKClicked(); }};
};

void playPhoneCall(std::function<void()> then) {
    TaskAnimation* call = TaskAnimation::create(std::move(then));
    if (Layer* layer = sceneSwitch().getCurrentLayerByLevel(kCoverLevel)) layer->addChild(call);
}
