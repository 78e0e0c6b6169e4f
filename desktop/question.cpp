#include "question.h"
#include "Ext/GUI/CCModelLayer.h"
#include "engine/scene/director.h"
#include "engine/text/label.h"
#include "view/kit/TapArea.h"

namespace {

constexpr float kWidth = 480, kMargin = 24, kButton = 64, kGap = 10;

class OuterQuestion : public ModalLayer<Layer> {
public:
    using Answers = std::vector<std::string>;
    bool init(const std::string& text, const Answers& answers, std::function<void(int)> then, Node* field) {
        if (!Layer::init()) return false;
        const Size window = Director::getInstance()->getWinSize();
        setContentSize(window);
        stopTouches();
        addChild(LayerColor::create({0, 0, 0, 150}, window.width, window.height));
        m_then = std::move(then);
        m_last = int(answers.size()) - 1;

        Label* words = Label::createWithSystemFont(text, "", 24);
        words->setColor({40, 40, 40});
        words->setDimensions(kWidth - 2 * kMargin, 0);
        const float textHeight = words->getContentSize().height;
        const float fieldHeight = field ? field->getContentSize().height + kMargin : 0;
        const float height = textHeight + fieldHeight + 3 * kMargin + (kButton + kGap) * float(answers.size());
        auto* card = LayerColor::create({232, 223, 200, 255}, kWidth, height);
        card->setPosition((window.width - kWidth) / 2, (window.height - height) / 2);
        words->setPosition(kWidth / 2, height - kMargin - textHeight / 2);
        card->addChild(words);
        addChild(card);
        float y = height - 2 * kMargin - textHeight;
        if (field) {
            y -= fieldHeight;
            field->setPosition(kWidth / 2, y + kMargin + field->getContentSize().height / 2);
            card->addChild(field);
        }
        for (int i = 0; i <= m_last; ++i) {
            y -= kButton + kGap;
            card->addChild(buttonAt(y, answers[i], i));
        }
        return true;
    }
    void onEnter() override {
        ModalLayer::onEnter();
        m_keys = KeyListener::create();
        m_keys->onKeyReleased = [this](KeyCode key, Event* event) {
            event->stopPropagation();
            if (key == KeyCode::back) answer(m_last);
        };
        EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(m_keys, this);
    }
    void onExit() override {
        EventDispatcher::getInstance().removeEventListener(m_keys);
        ModalLayer::onExit();
    }

private:
    Node* buttonAt(float y, const std::string& caption, int index) {
        auto* button = LayerColor::create({66, 92, 110, 255}, kWidth - 2 * kMargin, kButton);
        button->setPosition(kMargin, y);
        Label* label = Label::createWithSystemFont(caption, "", 24);
        label->setPosition(Vec2(button->getContentSize()) / 2);
        button->addChild(label);
        TapArea::over(button, [this, index] { answer(index); });
        return button;
    }
    void answer(int index) {
        CCSafeObject<Node> kept = this;
        const auto then = std::exchange(m_then, nullptr);
        removeFromParent();
        if (then) then(index);
    }

    std::function<void(int)> m_then;
    int m_last = 0;
    CCSafeObject<KeyListener> m_keys;
};
}

void askOverGame(const std::string& text, const std::vector<std::string>& answers, std::function<void(int answer)> then, Node* field) {
    Director& director = *Director::getInstance();
    if (!director.getNotificationNode()) director.setNotificationNode(Node::create());
    director.getNotificationNode()->addChild(createNode<OuterQuestion>(text, answers, std::move(then), field), INT_MAX);
}
