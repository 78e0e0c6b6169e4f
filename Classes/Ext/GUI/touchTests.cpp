#include "touchTests.h"

bool isPointInsideNode(Node* node, const Vec2& worldPoint) {
    return node && node->getParent() && node->boundingBox().containsPoint(node->getParent()->convertToNodeSpace(worldPoint));
}
bool isTouchInside(Node* node, Touch* touch) { return touch && isPointInsideNode(node, touch->getLocation()); }
bool isNodeVisible(Node* node) { return node && node->hasVisibleParents(); }
