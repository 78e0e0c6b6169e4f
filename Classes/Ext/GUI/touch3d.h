#pragma once
// Between the screen and nodes that are turned out of its plane.
#include "engine/scene/node.h"

Vec2 get3DLocalPostionFrom2DUISpace(Node* node, const Vec2& point);  // of a window point, in the node's own
Vec2 get2DGLLocationFrom3DSpace(Node* node, const Vec2& point);      // where a point of the node is seen

// --- for features to come; nobody uses these yet
Vec2 get3DLocalPostionFromTouch(Node* node, Touch* touch);  // where the finger meets the node's plane, in its parent's coordinates
