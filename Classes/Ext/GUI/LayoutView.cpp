#include "LayoutView.h"
#include "WindowKit.h"

bool isClosing(Node* node) {
    for (; node; node = node->getParent())
        if (auto* window = dynamic_cast<PopupBaseView*>(node)) return window->isClosingNow();
    return false;
}

std::function<void(LayoutView*, const Layout&)> LayoutView::onLoaded;

Node* LayoutView::self() {
    if (!m_self) m_self = dynamic_cast<Node*>(this);
    return m_self;
}

bool LayoutView::load(const std::string& name, std::initializer_list<Sheets> sheets, std::source_location caller) {
    m_source = caller.file_name();
    if (!prepare()) return false;
    Node* node = self();
    for (const Sheets& each : sheets) each.use(each.index, node);
    Layout layout = readLayout(name, node);
    bindCommon(layout);
    m_timelines = layout.animations();
    node->setContentSize(layout.root()->getContentSize());
    node->addChild(layout.root());
    if (onLoaded) onLoaded(this, layout);
    return true;
}

void LayoutView::play(const std::string& timeline, std::function<void()> then) {
    if (!m_timelines) return;
    m_timelines->setAnimationCompletedCallback(live([this, then = std::move(then)] {
        m_timelines->setAnimationCompletedCallback(nullptr, nullptr);  // once, also for one that loops
        if (auto after = then) after();
    }));
    m_timelines->runAnimationsForSequenceNamed(timeline);
}

void LayoutView::ask(const std::string& key, std::function<void()> yes) { askGold(key, 0, std::move(yes)); }

void LayoutView::askGold(const std::string& key, int gold, std::function<void()> yes) { askText(lang(key), std::move(yes), gold); }

void LayoutView::askText(const std::string& text, std::function<void()> yes, int gold) { confirm(text, live(std::move(yes)), gold); }
