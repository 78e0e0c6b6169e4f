#include "ScreenCover.h"
#include "PopupBaseView.h"
#include "levels.h"
#include <algorithm>

static std::vector<ScreenCover*>& covers() {
    static std::vector<ScreenCover*> all;
    return all;
}

ScreenCover::ScreenCover(Node* owner, std::function<void()> onBackKey) : m_owner(owner), m_onBackKey(std::move(onBackKey)) {
    covers().push_back(this);
}
ScreenCover::~ScreenCover() { std::erase(covers(), this); }

ScreenCover* ScreenCover::shown() {
    const auto newest = std::find_if(covers().rbegin(), covers().rend(), [](auto* cover) { return cover->m_owner->isRunning(); });
    return newest == covers().rend() ? nullptr : *newest;
}

bool ScreenCover::isUnder(const PopupBaseView* window) const {
    if (!window || window->getInFlag()) return false;
    const Node* node = m_owner;
    while (node && node != levelNode(kDialogLevel)) node = node->getParent();
    return node;
}
