/*
 * Builds, combines and inverts 4x4 matrices whose entry at a row and column lies at m[column * 4 +
 * row]. The initializer lists below therefore name one column per four numbers, with the
 * translation in the last four. Points are treated as columns to the right of the matrix, which is
 * why the right factor of a product acts first.
 */
#include "geometry.h"

Mat4 Mat4::operator*(const Mat4& o) const {
    Mat4 result;
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row) {
            float sum = 0;
            for (int k = 0; k < 4; ++k) sum += m[k * 4 + row] * o.m[column * 4 + k];
            result.m[column * 4 + row] = sum;
        }
    return result;
}

Vec3 Mat4::transform(Vec3 p) const {
    auto row = [&](int r) { return m[r] * p.x + m[4 + r] * p.y + m[8 + r] * p.z + m[12 + r]; };
    float w = row(3);
    // w is 1 for a matrix made of moves, turns and scales; a w of 0 leaves the coordinates
    // undivided.
    float f = w != 0 ? 1 / w : 1;
    return {row(0) * f, row(1) * f, row(2) * f};
}

Mat4 Mat4::inverted() const {
    // Gauss-Jordan with the largest pivot; a matrix without an inverse gives the identity.
    double rows[4][8];
    // The left half holds the matrix, the right half the identity. Steps that reduce the left to
    // the identity turn the right into the inverse.
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) {
            rows[r][c] = m[c * 4 + r];
            rows[r][c + 4] = r == c;
        }
    for (int c = 0; c < 4; ++c) {
        int pivot = c;
        for (int r = c + 1; r < 4; ++r)
            if (std::abs(rows[r][c]) > std::abs(rows[pivot][c])) pivot = r;
        if (rows[pivot][c] == 0) return {};
        std::swap(rows[c], rows[pivot]);
        double f = 1 / rows[c][c];
        for (double& value : rows[c]) value *= f;
        // The factor is copied before the inner loop, because that loop overwrites rows[r][c] on
        // its way.
        for (int r = 0; r < 4; ++r)
            if (r != c)
                for (double by = rows[r][c]; int k : {0, 1, 2, 3, 4, 5, 6, 7}) rows[r][k] -= by * rows[c][k];
    }
    Mat4 result;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) result.m[c * 4 + r] = float(rows[r][c + 4]);
    return result;
}

Mat4 Mat4::from(const Affine& t, float z) { return {{t.a, t.b, 0, 0, t.c, t.d, 0, 0, 0, 0, 1, 0, t.tx, t.ty, z, 1}}; }
Mat4 Mat4::translation(Vec3 by) { return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, by.x, by.y, by.z, 1}}; }

// Positive angles turn y toward z here, z toward x in rotationY and x toward y in rotationZ.
Mat4 Mat4::rotationX(float angle) {
    float s = std::sin(angle), c = std::cos(angle);
    return {{1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1}};
}
Mat4 Mat4::rotationY(float angle) {
    float s = std::sin(angle), c = std::cos(angle);
    return {{c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1}};
}
Mat4 Mat4::rotationZ(float angle) {
    float s = std::sin(angle), c = std::cos(angle);
    return {{c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
}

// The angle is the vertical one, in radians. The -1 makes w equal to -z, so the view goes along
// negative z; depth runs from -1 at near to 1 at far, which must differ.
Mat4 Mat4::perspective(float fieldOfView, float aspect, float near, float far) {
    float f = 1 / std::tan(fieldOfView / 2);
    return {{f / aspect, 0, 0, 0, 0, f, 0, 0, 0, 0, (far + near) / (near - far), -1, 0, 0, 2 * far * near / (near - far), 0}};
}

// x from 0 to width lands on -1 to 1: with a width of 800, 400 becomes 0. z fits between -1024 and
// 1024.
Mat4 Mat4::orthographic(float width, float height) {
    return {{2 / width, 0, 0, 0, 0, 2 / height, 0, 0, 0, 0, -1.f / 1024, 0, -1, -1, 0, 1}};
}

Mat4 Mat4::lookAt(Vec3 eye, Vec3 target, Vec3 up) {
    auto unit = [](Vec3 v) { return v * (1 / std::sqrt(v.dot(v))); };
    // eye and target must differ and up must not run along the view, or a length of 0 is divided
    // by.
    Vec3 back = unit(eye - target), right = unit(up.cross(back)), above = back.cross(right);
    return {{right.x,
             above.x,
             back.x,
             0,
             right.y,
             above.y,
             back.y,
             0,
             right.z,
             above.z,
             back.z,
             0,
             -right.dot(eye),
             -above.dot(eye),
             -back.dot(eye),
             1}};
}
