/*
 * Tests points against nodes and measures nodes in window coordinates.
 */
#include "touchTests.h"

bool isPointInsideNode(Node* node, const Vec2& worldPoint) {
    // The bounding box is in the parent's coordinates, so the point is converted there; a node
    // without a parent is never hit.
    return node && node->getParent() && node->boundingBox().containsPoint(node->getParent()->convertToNodeSpace(worldPoint));
}
bool isTouchInside(Node* node, Touch* touch) { return touch && isPointInsideNode(node, touch->getLocation()); }
Rect boxInWindow(const Node& node) {
    // In a mirrored node the corners change sides, hence the minimum and the absolute difference.
    const Vec2 low = node.convertToWorldSpace({}), high = node.convertToWorldSpace(Vec2(node.getContentSize()));
    return {std::min(low.x, high.x), std::min(low.y, high.y), std::abs(high.x - low.x), std::abs(high.y - low.y)};
}
bool isNodeVisible(Node* node) { return node && node->hasVisibleParents(); }
