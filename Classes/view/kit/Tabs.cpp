#include "Tabs.h"
#include "Ext/utils/textUtils.h"
#include "parts.h"

static ControlButton* makeTab(const std::string& text, Size size) {
    auto* button = ControlButton::create(CCLoadSprite::createScale9Sprite("tab_off.png"));
    for (ControlState state : {ControlState::highlighted, ControlState::disabled})
        button->setBackgroundSpriteForState(CCLoadSprite::createScale9Sprite("tab_on.png"), state);
    button->setPreferredSize(size);
    auto* title = CCLabelVQ::create("", 24);
    title->setShrink(0.6f);
    title->setShrinkWidth(size.width - 16);
    button->setTitleFontSize(24);
    button->setTitleLabelForState(title, ControlState::normal);
    button->setTitleColorForState(palette::bone, ControlState::normal);
    button->setTitleColorForState(palette::amber, ControlState::disabled);
    button->setTitleForState(text, ControlState::normal);
    button->setAnchorPoint(kAnchorMiddle);
    return button;
}

void Tabs::make(Node* area, const std::vector<std::string>& keys, Chosen chosen) {
    constexpr float kGap = 8;
    area->removeAllChildren();
    const Size room = area->getContentSize();
    const float step = (room.width + kGap) / float(std::max<size_t>(keys.size(), 1));
    std::vector<ControlButton*> buttons;
    for (const std::string& key : keys) {
        ControlButton* button = makeTab(lang(key), {step - kGap, room.height});
        button->setName("m_tab" + std::to_string(buttons.size()));
        button->setPosition(step * float(buttons.size()) + (step - kGap) / 2, room.height / 2);
        area->addChild(button);
        buttons.push_back(button);
    }
    use(buttons, std::move(chosen));
}

void Tabs::use(const std::vector<ControlButton*>& buttons, Chosen chosen) {
    forgetButtons();
    m_buttons.assign(buttons.begin(), buttons.end());
    m_chosen = std::move(chosen);
    m_selected = -1;
    for (int tab = 0; tab < count(); ++tab) {
        auto tapped = [this, tab](Ref*, ControlEvent) {
            if (!isClosing(m_buttons[tab]) && (!m_mayOpen || m_mayOpen(tab))) select(tab);
        };
        m_buttons[tab]->addHandler(ControlEvent::touchUpInside, tapped, this);
    }
}

void Tabs::forgetButtons() {
    for (auto& button : m_buttons) button->removeTarget(this, ControlEvent::touchUpInside);
}

void Tabs::mark(int tab) {
    m_selected = tab;
    for (int i = 0; i < count(); ++i) m_buttons[i]->setEnabled(i != tab);
    for (int i = 0; i < int(m_pages.size()); ++i) m_pages[i]->setVisible(i == tab);
}

void Tabs::select(int tab) {
    if (m_buttons.empty()) return;
    mark(std::clamp(tab, 0, count() - 1));
    if (Chosen chosen = m_chosen) chosen(m_selected);
}
