#pragma once
#include "engine/scene/event.h"
#include "engine/scene/node.h"

// The hit tests behind nearly every view: is the point on the node's box, edges included? Visibility is the caller's business.
bool isPointInsideNode(Node* node, const Vec2& worldPoint);
bool isTouchInside(Node* node, Touch* touch);
bool isNodeVisible(Node* node);  // with all above it
Rect boxInWindow(const Node& node);
inline Vec2 middleOf(const Node* node) { return node->convertToWorldSpace(Vec2(node->getContentSize()) / 2); }  // in the window
