/*
 * Small value types for plane and space geometry and for colors. Operators return new values,
 * except the compound ones of Vec2, which change their object. A Rect joins a Vec2 and a Size, an
 * Affine maps points and whole boxes in the plane, and Mat4::from carries an Affine over into the
 * 4x4 form. Comparisons with == are exact, member by member, without a tolerance for rounding.
 */
#pragma once
// Points are y up, from the lower left corner. Angles of nodes go clockwise in degrees, those of the mathematics here
// counterclockwise in radians.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

struct Vec2 {
    float x = 0, y = 0;
    constexpr Vec2() = default;
    constexpr Vec2(float x, float y) : x(x), y(y) {}
    constexpr Vec2 operator+(Vec2 o) const { return {x + o.x, y + o.y}; }
    constexpr Vec2 operator-(Vec2 o) const { return {x - o.x, y - o.y}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    constexpr Vec2 operator*(float f) const { return {x * f, y * f}; }
    constexpr Vec2 operator/(float f) const { return {x / f, y / f}; }
    constexpr Vec2& operator+=(Vec2 o) {
        x += o.x;
        y += o.y;
        return *this;
    }
    constexpr Vec2& operator-=(Vec2 o) {
        x -= o.x;
        y -= o.y;
        return *this;
    }
    constexpr Vec2& operator*=(float f) {
        x *= f;
        y *= f;
        return *this;
    }
    constexpr bool operator==(const Vec2&) const = default;
    constexpr float dot(Vec2 o) const { return x * o.x + y * o.y; }
    // Positive when o lies counterclockwise from this vector, negative when clockwise, 0 when they
    // are parallel: (1, 0) and (0, 1) give 1.
    constexpr float cross(Vec2 o) const { return x * o.y - y * o.x; }
    float length() const { return std::hypot(x, y); }
    float distance(Vec2 o) const { return (*this - o).length(); }
    // Counterclockwise from the x axis, between -pi and pi: (0, 1) gives pi / 2.
    float angle() const { return std::atan2(y, x); }
    Vec2 normalized() const {
        float l = length();
        // A vector of length 0 has no direction and comes back unchanged instead of being divided
        // by 0.
        return l > 0 ? *this / l : *this;
    }
    // t is not clamped: 0 gives this point, 1 gives o, and values outside go on along the same
    // line. From (0, 0) to (10, 0), 0.25 gives (2.5, 0).
    constexpr Vec2 lerp(Vec2 o, float t) const { return *this + (o - *this) * t; }
};
// A part of a whole, as bars and rings show it: from 0 to 1, and 0 of nothing.
inline float shareOf(double part, double whole) { return whole > 0 ? float(std::clamp(part / whole, 0., 1.)) : 0; }

constexpr Vec2 kAnchorMiddle{0.5f, 0.5f};

struct Size {
    float width = 0, height = 0;
    constexpr Size() = default;
    constexpr Size(float width, float height) : width(width), height(height) {}
    constexpr Size operator*(float f) const { return {width * f, height * f}; }
    constexpr bool operator==(const Size&) const = default;
    // Implicit, so a size can be added to a point: origin + size is the upper right corner of a
    // Rect.
    constexpr operator Vec2() const { return {width, height}; }
};

// The origin is the lower left corner as long as width and height are not negative. The tests
// below rely on that: with a negative width getMaxX() lies left of getMinX() and no point is
// contained.
struct Rect {
    Vec2 origin;
    Size size;
    constexpr Rect() = default;
    constexpr Rect(Vec2 origin, Size size) : origin(origin), size(size) {}
    constexpr Rect(float x, float y, float width, float height) : origin(x, y), size(width, height) {}
    constexpr bool operator==(const Rect&) const = default;
    constexpr float getMinX() const { return origin.x; }
    constexpr float getMidX() const { return origin.x + size.width / 2; }
    constexpr float getMaxX() const { return origin.x + size.width; }
    constexpr float getMinY() const { return origin.y; }
    constexpr float getMidY() const { return origin.y + size.height / 2; }
    constexpr float getMaxY() const { return origin.y + size.height; }
    // All four edges belong to the box, so a point on the common edge of two neighbours is in
    // both.
    constexpr bool containsPoint(Vec2 p) const { return p.x >= getMinX() && p.x <= getMaxX() && p.y >= getMinY() && p.y <= getMaxY(); }
    // Touching counts: boxes from 0 to 10 and from 10 to 20 intersect, though their intersection
    // has a width of 0.
    constexpr bool intersectsRect(const Rect& o) const {
        return getMinX() <= o.getMaxX() && o.getMinX() <= getMaxX() && getMinY() <= o.getMaxY() && o.getMinY() <= getMaxY();
    }
    constexpr Rect intersection(const Rect& o) const {  // empty when they don't meet
        // The higher of the lower bounds and the lower of the upper ones: 0 to 10 with 5 to 20
        // gives 5 to 10. With 15 to 20 the difference would be -5, which is raised to 0.
        float left = std::max(getMinX(), o.getMinX()), low = std::max(getMinY(), o.getMinY());
        return {left, low, std::max(0.f, std::min(getMaxX(), o.getMaxX()) - left), std::max(0.f, std::min(getMaxY(), o.getMaxY()) - low)};
    }
    // An empty box is not skipped: a default Rect still draws the result out to the point (0, 0).
    constexpr Rect united(const Rect& o) const {
        float left = std::min(getMinX(), o.getMinX()), low = std::min(getMinY(), o.getMinY());
        return {left, low, std::max(getMaxX(), o.getMaxX()) - left, std::max(getMaxY(), o.getMaxY()) - low};
    }
};

// x' = a x + c y + tx, y' = b x + d y + ty
struct Affine {
    // The defaults are the identity. (a, b) is where a step along x leads, (c, d) where one along
    // y leads.
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    constexpr Vec2 operator*(Vec2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    // The order matters for the translation, since this one also transforms that of o. Doubling *
    // moving by 3 gives tx = 6, moving by 3 * doubling gives tx = 3.
    constexpr Affine operator*(const Affine& o) const {  // first o, then this
        return {
            a * o.a + c * o.b, b * o.a + d * o.b, a * o.c + c * o.d, b * o.c + d * o.d, a * o.tx + c * o.ty + tx, b * o.tx + d * o.ty + ty};
    }
    constexpr bool operator==(const Affine&) const = default;
    Affine inverted() const {  // a flat one gives itself squashed to 0
        float determinant = a * d - b * c;
        float f = determinant != 0 ? 1 / determinant : 0;
        // The last two undo the translation after the inverted linear part. Doubling with tx = 6
        // has the determinant 4 and gives a = 0.5 and tx = -3, which takes 6 back to 0.
        return {d * f, -b * f, -c * f, a * f, (c * ty - d * tx) * f, (b * tx - a * ty) * f};
    }
    Rect bounds(const Rect& r) const {  // the upright box around the transformed one
        // p is the transformed origin, u and v are the transformed bottom and left edges. Adding
        // just their negative parts to p finds the lowest corner without visiting all four. A
        // counterclockwise quarter turn of a 4 by 2 box at (0, 0) has u = (0, 4) and v = (-2, 0):
        // left is -2, the width 2 and the height 4.
        Vec2 p = *this * r.origin, u{a * r.size.width, b * r.size.width}, v{c * r.size.height, d * r.size.height};
        float left = p.x + std::min(0.f, u.x) + std::min(0.f, v.x), low = p.y + std::min(0.f, u.y) + std::min(0.f, v.y);
        return {left, low, std::abs(u.x) + std::abs(v.x), std::abs(u.y) + std::abs(v.y)};
    }
};

struct Vec3 {
    float x = 0, y = 0, z = 0;
    constexpr Vec3 operator+(Vec3 o) const { return {x + o.x, y + o.y, z + o.z}; }
    constexpr Vec3 operator-(Vec3 o) const { return {x - o.x, y - o.y, z - o.z}; }
    constexpr Vec3 operator*(float f) const { return {x * f, y * f, z * f}; }
    constexpr float dot(Vec3 o) const { return x * o.x + y * o.y + z * o.z; }
    // Swapping the operands flips the sign: x cross y is z. Mat4::lookAt depends on this order for
    // its axes.
    constexpr Vec3 cross(Vec3 o) const { return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x}; }
    constexpr bool operator==(const Vec3&) const = default;
};

// Columns one after another, as GL reads them.
struct Mat4 {
    // Starts as the identity; the translation lies in m[12], m[13] and m[14].
    std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    Mat4 operator*(const Mat4& o) const;  // first o, then this
    Vec3 transform(Vec3 p) const;         // divides by w
    Mat4 inverted() const;
    bool operator==(const Mat4&) const = default;
    // The plane transform acts on x and y, while z is added to the depth of each point.
    static Mat4 from(const Affine& t, float z = 0);
    static Mat4 translation(Vec3 by);
    static Mat4 rotationX(float radians);
    static Mat4 rotationY(float radians);
    static Mat4 rotationZ(float radians);
    static Mat4 perspective(float fieldOfView, float aspect, float near, float far);
    static Mat4 orthographic(float width, float height);  // points to the whole picture
    static Mat4 lookAt(Vec3 eye, Vec3 target, Vec3 up);
};

struct Color3B {
    uint8_t r = 255, g = 255, b = 255;
    constexpr bool operator==(const Color3B&) const = default;
};
// Starts as opaque white, whereas Color4F starts as transparent black.
struct Color4B {
    uint8_t r = 255, g = 255, b = 255, a = 255;
    constexpr Color4B() = default;
    constexpr Color4B(uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) : r(r), g(g), b(b), a(a) {}
    // Implicit, so a Color3B can stand where a Color4B is wanted and is then opaque.
    constexpr Color4B(Color3B c, uint8_t a = 255) : r(c.r), g(c.g), b(c.b), a(a) {}
    constexpr bool operator==(const Color4B&) const = default;
};
struct Color4F {
    float r = 0, g = 0, b = 0, a = 0;
    constexpr bool operator==(const Color4F&) const = default;
};

constexpr float kPi = 3.14159265358979f;
// Changes the unit, not the direction: 90 becomes about 1.5708. A clockwise node angle also needs
// its sign flipped for the counterclockwise rotations above.
constexpr float toRadians(float degrees) { return degrees * (kPi / 180); }
constexpr float toDegrees(float radians) { return radians * (180 / kPi); }
