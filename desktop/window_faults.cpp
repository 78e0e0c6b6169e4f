#include "window_faults.h"
#include "Ext/GUI/PopupBaseView.h"
#include "Ext/GUI/game/Carousel.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"
#include "screen_names.h"

namespace {
// Where a text has to stay. Along a list it may lie anywhere, for the list scrolls.
struct TextRoom {
    Rect area;
    const char* name = "the screen";
    bool freeX = false, freeY = false;
};

TextRoom roomInside(Node* node, TextRoom room) {
    if (dynamic_cast<Carousel*>(node)) room.freeX = true;
    else if (auto* list = dynamic_cast<ScrollView*>(node)) {
        room.area = rectangleOf(list);
        room.name = "its list";
        room.freeX |= list->getDirection() != ScrollView::vertical;
        room.freeY |= list->getDirection() != ScrollView::horizontal;
    } else if ((dynamic_cast<ClipNode*>(node) && !dynamic_cast<ScrollView*>(node->getParent())) || dynamic_cast<StencilNode*>(node)) {
        // Cut on purpose, as a rolling text is.
        room.freeX = room.freeY = true;
    }
    return room;
}

bool hasMiddleOf(Node* node, const TextRoom& room) {
    const Rect own = rectangleOf(node);
    const bool isBeside = own.getMidX() < room.area.getMinX() || own.getMidX() > room.area.getMaxX();
    const bool isAboveOrBelow = own.getMidY() < room.area.getMinY() || own.getMidY() > room.area.getMaxY();
    return (room.freeX || !isBeside) && (room.freeY || !isAboveOrBelow);
}

bool leaves(Label* label, const TextRoom& room) {
    const Rect text = label->getNodeToWorldTransform().bounds(label->getTextRect());
    // Lines have room above and below their letters.
    const float slackX = 1, slackY = label->getFontSize() * 0.2f + 1;
    return (!room.freeX && (text.getMinX() < room.area.getMinX() - slackX || text.getMaxX() > room.area.getMaxX() + slackX)) ||
           (!room.freeY && (text.getMinY() < room.area.getMinY() - slackY || text.getMaxY() > room.area.getMaxY() + slackY));
}

bool hasOpenPlace(const std::string& text) {
    for (size_t at = 0; (at = text.find('{', at)) != text.npos; ++at)
        if (at + 2 < text.size() && std::isdigit(static_cast<unsigned char>(text[at + 1])) && text[at + 2] == '}') return true;
    return false;
}

// A tap beside the plate closes the window, so what is touched lies on it, and each with a place of its own.
void inspectControls(Node* node, Node* plate, std::vector<Node*>& others, std::vector<std::string>& faults) {
    if (!node->isVisible()) return;
    const Rect own = rectangleOf(node);
    const Vec2 middle{own.getMidX(), own.getMidY()};
    if ((dynamic_cast<ControlButton*>(node) || dynamic_cast<EditBox*>(node)) && isOnScreen(node) && isSeen(node, {middle, {}})) {
        const auto liesOn = [middle](Node* other) { return rectangleOf(other).containsPoint(middle); };
        if (plate && !liesOn(plate)) faults.push_back("lies beside the window's plate: " + describe(node));
        if (const auto below = std::ranges::find_if(others, liesOn); below != others.end())
            faults.push_back(fmt::format("lies on {}: {}", pathOf(*below), describe(node)));
        others.push_back(node);
    }
    for (auto& child : node->getChildren()) inspectControls(child, plate, others, faults);
}

void inspect(Node* node, const TextRoom& room, bool inWindow, std::vector<std::string>& faults) {
    if (!node->isVisible()) return;
    if (auto* window = dynamic_cast<PopupBaseView*>(node)) {
        inWindow = true;
        std::vector<Node*> controls;
        inspectControls(window, window->plate(), controls, faults);
    }
    if (auto* label = dynamic_cast<Label*>(node); inWindow && label && label->getLetterCount() > 0 && label->getDisplayedOpacity() > 0) {
        if (label->spillsOver()) faults.push_back("leaves its box: " + describe(label));
        else if (leaves(label, room)) faults.push_back(fmt::format("leaves {}: {}", room.name, describe(label)));
        if (hasOpenPlace(label->getString())) faults.push_back("isn't filled in: " + describe(label));
    }
    if (inWindow && dynamic_cast<EditBox*>(node) && !hasMiddleOf(node, room)) faults.push_back("can't be reached: " + describe(node));
    const TextRoom inside = roomInside(node, room);
    for (auto& child : node->getChildren()) inspect(child, inside, inWindow, faults);
}
}

std::vector<std::string> windowFaults() {
    std::vector<std::string> faults;
    const TextRoom screen{{{}, Director::getInstance()->getWinSize()}};
    for (Node* root : Director::getInstance()->roots()) inspect(root, screen, false, faults);
    return faults;
}
