#include "WindowKit.h"
#include "Bars.h"
#include "BoxListener.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "Ext/utils/written.h"
#include "FlyHint.h"
#include "PopupViewController.h"
#include "WaitInterface.h"
#include "YesNoDialog.h"
#include "engine/base/convert.h"
#include "engine/ui/edit_box.h"

int openPanel(PopupBaseView* view) { return popups().addPopupInView(view); }
int openDialog(PopupBaseView* view, bool grows) { return popups().addPopupView(view, grows); }

void tellText(const std::string& text) { CCCommonUtils::flyText(text); }
void toastText(const std::string& text) { CCCommonUtils::flyHint("", "", text); }

void confirm(const std::string& text, std::function<void()> yes, int gold) {
    YesNoDialog::open({.text = text, .gold = gold, .yes = CallFunc::create(std::move(yes))});
}

Sprite* icon(Node* holder, const std::string& frame, float size) {
    holder->removeAllChildren();
    Sprite* sprite = CCLoadSprite::createSprite(frame, true);
    Size picture = sprite->getContentSize();
    if (float longer = std::max(picture.width, picture.height); longer > 0) sprite->setScale(size / longer);
    sprite->setPosition(Vec2(holder->getContentSize()) / 2);
    holder->addChild(sprite);
    return sprite;
}

void resizeOnPlate(Node* plate, Node* part, float height) {
    const float more = std::round(height - part->getContentSize().height);
    // keeps: 0 its lower edge in place, 0.5 its middle.
    auto stretch = [more](Node* node, float keeps) {
        const Size size{node->getContentSize().width, node->getContentSize().height + more};
        if (auto* text = dynamic_cast<Label*>(node)) text->setDimensions(size.width, size.height);
        else node->setContentSize(size);
        node->setPositionY(node->getPositionY() + more * (node->getAnchorPoint().y - keeps));
    };
    for (Node* node = part; more != 0 && node != plate; node = node->getParent()) {
        Node* holder = node->getParent();
        if (!holder) return;  // a layout without them
        const float top = node->boundingBox().getMaxY(), room = holder->getContentSize().height;
        for (Node* other : holder->getChildren())
            if (other != node && other->getContentSize().height == room) {  // a plate of its own, with a line along its upper edge
                for (Node* line : other->getChildren())
                    if (line->getPositionY() > room / 2) line->setPositionY(line->getPositionY() + more);
                stretch(other, 0);
            } else if (other != node && other->getPositionY() >= top) other->setPositionY(other->getPositionY() + more);
        stretch(node, 0);
    }
    if (more != 0) stretch(plate, 0.5f);
}

ScrollView* scrollText(Node* area, Label* text) {
    constexpr const char* name = "scrolled text";
    CCSafeObject<Label> kept = text;
    text->removeFromParentAndCleanup(false);
    if (Node* before = area->getChildByName(name)) before->removeFromParent();
    Size room = area->getContentSize();
    text->setShrink(1);
    text->setDimensions(room.width, 0);
    float height = text->getContentSize().height;
    text->setAnchorPoint({0, 1});
    if (height <= room.height) {
        text->setPosition(0, room.height);
        area->addChild(text);
        return nullptr;
    }
    auto* view = ScrollView::create(room);
    view->setName(name);
    view->setDirection(ScrollView::vertical);
    view->setContentSize({room.width, height});
    text->setPosition(0, height);
    view->addChild(text);
    view->setContentOffset(view->minContainerOffset());
    area->addChild(view);
    return view;
}

// --- waiting

void Busy::show(Node* over, int darkness) {
    hide();
    Size size = over->getContentSize();
    auto* spinner = WaitInterface::show(over, Vec2(size) / 2, size, darkness, 0);
    spinner->scheduleOnce([spinner](float) { spinner->remove(); }, 15, "no answer");
    m_spinner = spinner;
}

void Busy::hide() {
    if (Node* spinner = m_spinner.get()) spinner->removeFromParent();
    m_spinner = {};
}

bool Busy::isShown() const { return m_spinner.get() && m_spinner->getParent(); }

// --- amounts

static int typedNumber(const std::string& text) {
    std::string digits;
    std::copy_if(text.begin(), text.end(), std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
    return toInt(digits);
}

AmountPicker::AmountPicker() = default;

AmountPicker::~AmountPicker() {
    if (m_slider) m_slider->removeTarget(this, ControlEvent::valueChanged);
}

void AmountPicker::make(const Parts& parts, std::function<void(int)> changed) {
    m_changed = std::move(changed);
    if (parts.bar) {
        Size room = parts.bar->getContentSize();
        auto* track = CCLoadSprite::createScale9Sprite("progress_bg.png");
        track->setInsets(5, 5, 5, 5);
        track->setPreferredSize({room.width + 10, 18});
        Sprite* progress = CCLoadSprite::createSprite("huadongtiao2.png");
        m_slider = CCSliderBar::createSlider(track, progress, CCLoadSprite::createSprite("progress_bar.png"));
        m_slider->setLimitMoveValue(8);
        m_slider->setProgressScaleX(room.width / std::max(1.f, progress->getContentSize().width));
        m_slider->setPosition(Vec2(room) / 2);
        m_slider->addHandler(
            ControlEvent::valueChanged,
            [this](Ref*, ControlEvent) {
                // Too coarse for the last digits of many millions.
                const float value = m_slider->getValue();
                if (!m_showing) setAmount(value >= float(m_most) ? m_most : int(std::lround(value)));
            },
            this);
        parts.bar->addChild(m_slider);
    }
    if (parts.field) {
        Size room = parts.field->getContentSize();
        auto* frame = CCLoadSprite::createScale9Sprite("frame_text2.png");
        frame->setInsets(10, 10, 8, 8);
        m_edit = EditBox::create(room, frame);
        m_edit->setInputMode(InputMode::numeric);
        m_edit->setFontColor({0xef, 0xe6, 0xd0});
        m_edit->setPosition(Vec2(room) / 2);
        hear();
        parts.field->addChild(m_edit);
    }
    show();
}

void AmountPicker::hear() {
    constexpr int kMostLetters = 14;
    // OK may be the next tap, so each digit counts at once. Too little stays as typed: more digits may follow.
    const auto count = [this] {
        const std::string text = m_edit->getText();
        const int typed = std::min(typedNumber(text), m_most);
        setAmount(typed);
        m_edit->setText(text.empty() ? "" : written::count(std::min(typed, m_amount)));  // the window may allow less
    };
    const auto settle = [this] { setAmount(m_edit->getText().empty() ? m_amount : typedNumber(m_edit->getText())); };
    const auto clear = [this] { m_edit->setText(""); };  // what is typed takes the amount's place
    m_listener = std::make_unique<BoxListener>();
    m_listener->listen(m_edit, kMostLetters, count, settle, clear);
}

void AmountPicker::setRange(int least, int most) {
    m_least = least;
    m_most = std::max(least, most);
    if (m_slider) {
        // The slider tells of each step between the old range and the new one.
        m_showing = true;
        const float end = float(std::max(m_most, 1));  // of nothing, nothing is chosen
        m_slider->setMaximumValue(end);
        m_slider->setMinimumValue(float(m_least));
        m_slider->setMaximumValue(end);
        m_showing = false;
    }
    setAmount(m_amount);
}

void AmountPicker::setAmount(int amount) {
    amount = std::clamp(amount, m_least, m_most);
    bool changed = amount != m_amount;
    m_amount = amount;
    show();
    if (changed && m_changed) m_changed(amount);
}

void AmountPicker::show() {
    m_showing = true;
    if (m_slider) m_slider->setValue(float(m_amount));
    // News that come while one types leave the field to him.
    if (m_edit && TextInput::getInstance().getTarget() != m_edit.get()) m_edit->setText(written::count(m_amount));
    m_showing = false;
}
