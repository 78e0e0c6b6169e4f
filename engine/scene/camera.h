#pragma once
// The one view on the game: a perspective in which the plane z = 0 shows window points one to one. What lies in that plane is drawn
// flat; only nodes turned out of it need the mathematics.
#include "engine/base/geometry.h"

class Camera {
public:
    explicit Camera(Size window = {640, 852});
    const Mat4& getViewProjection() const { return m_matrix; }  // points of the world to clip coordinates
    Vec2 project(const Vec3& world) const;                      // window points
    struct Ray {
        Vec3 origin, direction;
    };
    Ray rayThrough(const Vec2& windowPoint) const;
    Vec3 unproject(const Vec3& view) const;  // window point and depth from -1 (near) to 1 (far)

private:
    Size m_window;
    Mat4 m_matrix, m_inverse;
};
