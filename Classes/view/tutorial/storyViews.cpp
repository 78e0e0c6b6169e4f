/*
 * Puts the spoken side of a guide step on screen: a speech that waits for the player, or a caption
 * over the game. A speech looks up its words, seat, figures and button under its plot id, lays
 * itself out for one or two speakers, and posts `notice::plotOver` once when a touch or its button
 * ends it. A caption only needs a text key; with kFirstNight it plays a timed fade and reports to
 * the guide by itself. The functions at the end hand both out as plain nodes, so callers need
 * neither class.
 */
#include "storyViews.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/LabelType.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "GuideController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scene.h"
#include "records/battle/notices.h"
#include "records/data.h"
#include "records/tutorial/notices.h"
#include "tutorialParts.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include "view/kit/speaker.h"

// One or two who speak. A touch shows the whole speech, the next one ends it.
class NewPlotView : public CCAniNode, public LayoutView {
public:
    static NewPlotView* create(const std::string& plotId) { return make<NewPlotView>(plotId); }
    using Node::init;
    bool init(const std::string& plotId) {
        m_plotId = plotId;
        // Taken once at creation: if the guide moves on while the speech stands, its touch rules
        // stay those of the step that opened it.
        m_stepId = guide().step();
        if (!load("PlotViewCCB")) return false;
        // Hidden before refreshWord, which shows it again when the plot's `button` is 1.
        m_atkBtn->setVisible(false);
        refreshWord();
        return true;
    }
    void onEnter() override {
        CCAniNode::onEnter();
        setTouchEnabled(true);
        // Paired with windowClosed in onExit, so listeners hear of both ends however the node is
        // removed.
        postNotification(notice::windowOpened);
    }
    void onExit() override {
        setTouchEnabled(false);
        postNotification(notice::windowClosed);
        CCAniNode::onExit();
    }
    // The button comes first, as it is then the only way on. Step 3070500 gets nothing to point at
    // unless the button shows; other steps get the whole plate.
    Node* getGuideNode() { return m_atkBtn->isVisible() ? m_atkBtn : m_stepId == "3070500" ? nullptr : m_mainNode.get(); }

    // Claims the touch wherever it lands while the speech can be seen. A hidden parent counts as
    // hidden, otherwise an unseen speech would swallow touches.
    bool onTouchBegan(Touch*, Event*) override { return getParent() && isVisible() && hasVisibleParents(); }
    void onTouchEnded(Touch*, Event*) override {
        constexpr const char* untilTheBattleEnds[] = {"3070200", "3070300", "3070400"};
        // During these steps touches are swallowed without effect, so the speech neither completes
        // nor closes by tapping.
        if (!m_canClick || std::ranges::count(untilTheBattleEnds, m_stepId)) return;
        // Highlighted speech runs in m_richText, plain speech as an action on m_contentText, so
        // each needs its own way to finish early. Either one uses up the touch, and the next touch
        // closes.
        if (m_richText && m_richText->onAnimationFinishedAhead()) return;
        if (m_contentText->getNumberOfRunningActions() > 0) {
            m_contentText->stopAllActions();
            return m_contentText->setString(lang(of("content")));
        }
        // With the button visible a touch outside it can complete the words but not end the
        // speech.
        if (!m_atkBtn->isVisible()) over("4100028");
    }

private:
    BIND_ALL(m_contentText, m_nameText, m_mainNode, m_iconNode, m_txtNode, m_nextNode, m_content2Text, m_main2Node, m_icon2Node, m_atkBtn,
             onAtkClick);
    void onAtkClick() { over("3080110"); }

    std::string of(const char* what) const { return CCCommonUtils::getPropById(m_plotId, what); }

    // Both ways out meet here. The exchange lets just the first one through, so a second tap
    // before the node is removed posts nothing. `endsStory` differs by route: the HUD hears of
    // plot 4100028 when it is touched away, and of 3080110 when its button is pressed.
    void over(const char* endsStory) {
        if (!std::exchange(m_canClick, false)) return;
        if (m_plotId == endsStory)
            if (auto* hud = UIComponent::getInstance()) hud->setNewPlotFinish();
        postNotification(notice::plotOver);
    }

    void refreshWord() {
        // "a|b" in `name` makes two speakers, "a" one. Any other count fills in nothing, yet the
        // speech can still be tapped away because m_canClick is set regardless.
        const auto names = CCCommonUtils::splitString(of("name"), "|");
        m_main2Node->setVisible(names.size() == 2);
        if (names.size() == 1) showOne(names[0]);
        else if (names.size() == 2) showTwo();
        m_canClick = true;
    }

    void showOne(const std::string& name) {
        m_nameText->setString(lang(name));
        fitSpeech(m_txtNode, lang(of("content")));
        if (of("highlight") == "1") {
            Node* place = Node::create();
            // The middle of what it has room for.
            place->setPosition(300, 97);
            m_txtNode->addChild(place);
            // The rich text replaces the plain label, which is hidden below; m_contentText then
            // has no typing action, so onTouchEnded has only m_richText to finish.
            m_txtNode->addChild(m_richText = CCRichText::create());
            m_richText->createWithHighlightWithInterval(lang(of("content")), 0.1f, place);
            m_contentText->setVisible(false);
        } else m_contentText->runAction(LabelType::create(1, lang(of("content"))));
        // Offsets added to the plate's height in the layout, not absolute places. A `seat` without
        // a row leaves the plate where it was.
        constexpr std::pair<const char*, float> seats[] = {
            {"1", 200},
            {"3", -100},
            {"4", -300},
        };
        const std::string seat = of("seat");
        // On a pad seat 1 rises by half: 100 instead of 200. The seats that go down keep their
        // full offset.
        for (auto [id, height] : seats)
            if (seat == id)
                m_mainNode->setPositionY(m_mainNode->getPositionY() + (seat == "1" && CCCommonUtils::isPad() ? height / 2 : height));
        if (seat == "4") m_iconNode->setPositionX(m_iconNode->getPositionX() + 35);
        addSpeaker(m_iconNode, of("figure"), of("spine"));
        if (of("button") == "1") {
            m_atkBtn->setVisible(true);
            m_nextNode->setVisible(false);
            CCCommonUtils::setButtonTitle(m_atkBtn, lang(of("buttontext").empty() ? "3000006" : of("buttontext")));
        }
        // Comes last so that it wins over what was set up above: picture and words vanish, while
        // the plate and a button stay.
        if (of("hide") == "1")
            for (Node* hidden : {m_iconNode.get(), m_txtNode.get()}) hidden->setVisible(false);
    }

    void showTwo() {
        // Both fields are split like `name`, and the first part belongs to m_iconNode's side, the
        // second to m_icon2Node's.
        const auto contents = CCCommonUtils::splitString(of("content"), "|"), figures = CCCommonUtils::splitString(of("figure"), "|");
        constexpr float kAbove = 170;
        m_mainNode->setPositionY(m_mainNode->getPositionY() + kAbove);
        m_nameText->getParent()->setVisible(false);  // their faces are enough
        if (contents.size() >= 2) {
            // Set at once, without a typing action or rich text, so here the first touch already
            // ends the speech.
            m_contentText->setString(lang(contents[0]));
            m_content2Text->setString(lang(contents[1]));
            fitSpeech(m_txtNode, lang(contents[0]));
            fitSpeech(m_main2Node, lang(contents[1]));
        }
        constexpr float kBeside = 0.42f;  // neither may hide what the other says
        for (Node* figure : {m_iconNode.get(), m_icon2Node.get()}) figure->setScale(kBeside);
        if (figures.size() >= 2) {
            addPerson(m_iconNode, figures[0]);
            addPerson(m_icon2Node, figures[1]);
        }
    }
    std::string m_plotId, m_stepId;
    bool m_canClick = false;
    CCSafeObject<CCLabelVQ> m_contentText, m_nameText, m_content2Text;
    CCSafeObject<Node> m_mainNode, m_iconNode, m_txtNode, m_nextNode, m_main2Node, m_icon2Node;
    CCSafeObject<ControlButton> m_atkBtn;
    CCSafeObject<CCRichText> m_richText;
};

// A sentence over the game; the one between battle and city comes out of the dark, and goes by itself.
class GuidePlotView : public Node, public LayoutView {
public:
    static GuidePlotView* create(const std::string& text) { return make<GuidePlotView>(text); }
    using Node::init;
    bool init(const std::string& text) {
        if (!load("GuidePlotViewCCB")) return false;
        m_contentText->setString(lang(text));
        if (text != kFirstNight) {
            // Shifts the caption by the screen's height: at 640 it stays at 0, at 1136 it goes to
            // 320 - 568 = -248.
            setPositionY(320 - Director::getInstance()->getWinSize().height / 2);
            return true;
        }
        m_bg->setVisible(false);
        m_contentText->setOpacity(0);
        // The words wait 1 s, fade in until 1.5 s and stay until 3.5 s, when battleEnds is posted.
        // They are gone at 4 s, and only then is the guide told.
        m_contentText->runAction(Sequence::create(DelayTime::create(1),
                                                  FadeIn::create(0.5f),
                                                  DelayTime::create(2),
                                                  CallAction::create([] { postNotification(notice::battleEnds); }),
                                                  FadeOut::create(0.5f),
                                                  CallAction::create([] { tellGuide(kFirstNight); })));
        // Runs beside the words and must cover the change of scene: opaque from 1 s to 3.75 s, so
        // battleEnds at 3.5 s falls in the dark, and clear again at 4.75 s. Change one sequence
        // only together with the other.
        m_colorLayer->runAction(Sequence::create(FadeTo::create(1, 255), DelayTime::create(2.75f), FadeTo::create(1, 0)));
        return true;
    }

private:
    BIND_ALL(m_contentText, m_bg, m_colorLayer);
    CCSafeObject<CCLabelVQ> m_contentText;
    CCSafeObject<Node> m_bg, m_colorLayer;
};

Node* makePlotView(const std::string& plotId) { return NewPlotView::create(plotId); }
Node* makeCaptionView(const std::string& textKey) { return GuidePlotView::create(textKey); }
// Accepts any node: null, or one that isn't a speech, such as a caption, gives null.
Node* plotGuideNode(Node* speech) {
    auto* plot = dynamic_cast<NewPlotView*>(speech);
    return plot ? plot->getGuideNode() : nullptr;
}
