// What is said before a battle, a page for each who speaks. The battle goes on when it closes.
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/LabelType.h"
#include "Ext/GUI/VQSkeleton.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "scene/stages/StageScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "stages.h"
#include "view/kit/kit.h"
#include "view/kit/speaker.h"

class TDPlotView : public PopupBaseView {
public:
    static TDPlotView* create(const std::vector<std::string>& plot) { return make<TDPlotView>(plot); }
    using PopupBaseView::init;
    bool init(const std::vector<std::string>& plot) {
        m_plot = plot;
        if (plot.empty() || !load("TDPlotView", {general(100)})) return false;
        m_home = m_mainNode->getPosition();
        m_iconHome = m_iconNode->getPosition();
        TapArea::over(this, [this] { advance(); });
        return true;
    }
    void onShown() override { refreshWord(); }
    void onNewLogin() override {}
    bool onBackKey() override {
        advance();
        return true;
    }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        if (StageScene* scene = StageScene::getInstance(); scene && scene->battle()) scene->battle()->showPlotEnd();
    }

private:
    BIND_ALL(m_mainNode, m_iconNode, m_txtNode, m_nameText, m_contentText);

    void refreshWord() {
        const std::string& id = m_plot[m_current];
        const auto read = [&id](const char* what) { return CCCommonUtils::getPropById(id, what); };
        const std::string name = read("name");
        const bool isHidden = read("hide") == "1" || name.find('|') != std::string::npos;  // with several names nobody speaks
        m_iconNode->setVisible(!isHidden);
        m_txtNode->setVisible(!isHidden);
        m_nameText->setString(lang(name));
        sitDown(toInt(read("seat")));
        showSpeech(lang(read("content")), read("highlight") == "1");
        showFigure(read("figure"), read("spine"));
    }
    void sitDown(int seat) {
        constexpr float heights[] = {0, 200, 0, -100, -300};  // by seat; 2 is where it stands anyway
        constexpr int kLast = int(std::size(heights)) - 1;
        m_mainNode->setPosition(m_home + Vec2(0, seat >= 0 && seat <= kLast ? heights[seat] : 0));
        m_iconNode->setPosition(m_iconHome + Vec2(seat == kLast ? 35 : 0, 0));
    }
    void showSpeech(const std::string& text, bool highlights) {
        for (Node* old : {static_cast<Node*>(m_rich), m_richPlace.get()})
            if (old) old->removeFromParent();
        m_rich = nullptr;
        m_richPlace = nullptr;
        m_contentText->stopAllActions();
        m_contentText->setVisible(!highlights);
        fitSpeech(m_txtNode, text);
        if (!highlights) {
            m_contentText->runAction(LabelType::create(1, text));
            return;
        }
        m_richPlace = Node::create();
        // The middle of what it has room for.
        m_richPlace->setPosition(320, 95);
        m_txtNode->addChild(m_richPlace);
        m_txtNode->addChild(m_rich = CCRichText::create());
        m_rich->createWithHighlightWithInterval(text, 0.1f, m_richPlace);
    }
    void showFigure(const std::string& figure, const std::string& spine) {
        m_iconNode->removeAllChildren();
        addSpeaker(m_iconNode, figure, spine);
    }

    // A touch first shows all of a speech that is still being said.
    void advance() {
        if (m_rich && m_rich->onAnimationFinishedAhead()) return;
        if (m_contentText->getNumberOfRunningActions() > 0) {
            m_contentText->stopAllActions();
            return m_contentText->setString(lang(CCCommonUtils::getPropById(m_plot[m_current], "content")));
        }
        if (++m_current < m_plot.size()) refreshWord();
        else closeSelf();
    }

    std::vector<std::string> m_plot;
    size_t m_current = 0;
    Vec2 m_home, m_iconHome;
    CCSafeObject<Node> m_mainNode, m_iconNode, m_txtNode, m_richPlace;
    CCSafeObject<CCLabelVQ> m_nameText, m_contentText;
    CCSafeObject<CCRichText> m_rich;
};

PopupBaseView* openStagePlot(const std::vector<std::string>& plot) { return asDialog(TDPlotView::create(plot)); }
