#include "screen_names.h"
#include "Ext/GUI/PopupBaseView.h"
#include "Ext/GUI/PopupViewController.h"
#include "engine/base/terminal.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/text/label.h"
#include "engine/ui/edit_box.h"
#include "engine/ui/scroll_view.h"
#include <cxxabi.h>

std::string classOf(const Node* node) {
    int status = 0;
    char* name = abi::__cxa_demangle(typeid(*node).name(), nullptr, nullptr, &status);
    std::string text = status == 0 ? name : typeid(*node).name();
    std::free(name);
    size_t scope = text.rfind("::");
    return scope == std::string::npos ? text : text.substr(scope + 2);
}

Size shownSize(const Node* node) {
    auto* list = dynamic_cast<const ScrollView*>(node);  // its content is larger
    return list ? list->getViewSize() : node->getContentSize();
}

std::string textOf(Node* node) {
    if (auto* field = dynamic_cast<EditBox*>(node))
        return field->isPassword() ? std::string(field->getText().size(), '*') : field->getText();
    auto* label = dynamic_cast<Label*>(node);
    return label ? label->getString() : "";
}

Rect rectangleOf(const Node* node) {
    Size size = shownSize(node);
    Rect box{node->convertToWorldSpace({}), {}};
    for (Vec2 corner : {Vec2(size.width, 0), Vec2(0, size.height), Vec2(size.width, size.height)})
        box = box.united({node->convertToWorldSpace(corner), {}});
    return box;
}

bool isOnScreen(const Node* node) { return node->isRunning() && node->hasVisibleParents() && isSeen(node, rectangleOf(node)); }

bool isSeen(const Node* node, const Rect& part) {
    for (const Node* above = node->getParent(); above; above = above->getParent())
        if (dynamic_cast<const ClipNode*>(above) && !part.intersectsRect(rectangleOf(above))) return false;
    return part.intersectsRect({{}, Director::getInstance()->getWinSize()});
}

std::string pathOf(const Node* node) {
    const std::string own = node->getName().empty() ? classOf(node) : inOneLine(node->getName());
    return node->getParent() ? pathOf(node->getParent()) + "/" + own : own;
}

std::string describe(Node* node) {
    Rect box = rectangleOf(node);
    const std::string text = inOneLine(textOf(node));
    return fmt::format("{} {} {:.0f},{:.0f} {:.0f}x{:.0f} {}{}",
                       pathOf(node),
                       classOf(node),
                       box.origin.x,
                       box.origin.y,
                       box.size.width,
                       box.size.height,
                       isOnScreen(node) ? "visible" : "hidden",
                       text.empty() ? "" : " \"" + text + "\"");
}

template <class Matches> static void collect(Node* node, std::vector<Node*>& found, const Matches& matches) {
    if (matches(node)) found.push_back(node);
    for (auto& child : node->getChildren()) collect(child.get(), found, matches);
}

std::vector<Node*> findNodes(const std::string& name) {
    std::vector<Node*> found;
    auto search = [&](auto matches) {
        for (Node* root : Director::getInstance()->roots()) collect(root, found, matches);
    };
    search([&](Node* node) { return node->getName() == name || classOf(node) == name || textOf(node) == name; });
    if (found.empty()) search([&](Node* node) { return textOf(node).find(name) != std::string::npos; });
    // What is seen comes first, and of that what is in the window in front.
    const Node* window = popups().getCurrentPopupView();
    std::stable_partition(found.begin(), found.end(), [window](const Node* node) {
        while (node && node != window) node = node->getParent();
        return node != nullptr;
    });
    std::stable_partition(found.begin(), found.end(), isOnScreen);
    return found;
}
