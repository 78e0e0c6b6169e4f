#include "touch3d.h"
#include "engine/scene/director.h"
#include "engine/scene/event.h"

// Where the line of sight through a window point meets the plane at this depth of a local space.
static Vec2 meet(const Mat4& toLocal, const Vec2& window, float depth) {
    Camera::Ray ray = Director::getInstance()->getCamera().rayThrough(window);
    Vec3 from = toLocal.transform(ray.origin), direction = toLocal.transform(ray.origin + ray.direction) - from;
    Vec3 point = direction.z != 0 ? from + direction * ((depth - from.z) / direction.z) : from;  // else seen from the edge
    return {point.x, point.y};
}

Vec2 get3DLocalPostionFromTouch(Node* node, Touch* touch) {
    Node* parent = node->getParent();
    return meet(parent ? parent->getNodeToWorldTransform3D().inverted() : Mat4(), touch->getLocation(), node->getPositionZ());
}

Vec2 get3DLocalPostionFrom2DUISpace(Node* node, const Vec2& point) { return meet(node->getNodeToWorldTransform3D().inverted(), point, 0); }

Vec2 get2DGLLocationFrom3DSpace(Node* node, const Vec2& point) {
    return Director::getInstance()->getCamera().project(node->getNodeToWorldTransform3D().transform({point.x, point.y, 0}));
}
