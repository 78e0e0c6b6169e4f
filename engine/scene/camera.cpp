#include "camera.h"

Camera::Camera(Size window) : m_window(window) {
    // The eye stands so far off that the window fills the field of view of 60 degrees.
    float distance = window.height / 2 / std::tan(toRadians(30));
    Vec3 middle{window.width / 2, window.height / 2, 0};
    m_matrix = Mat4::perspective(toRadians(60), window.width / window.height, 10, distance + window.height) *
               Mat4::lookAt(middle + Vec3{0, 0, distance}, middle, {0, 1, 0});
    m_inverse = m_matrix.inverted();
}

Vec2 Camera::project(const Vec3& world) const {
    Vec3 clip = m_matrix.transform(world);
    return {(clip.x + 1) / 2 * m_window.width, (clip.y + 1) / 2 * m_window.height};
}

Vec3 Camera::unproject(const Vec3& view) const {
    return m_inverse.transform({view.x / m_window.width * 2 - 1, view.y / m_window.height * 2 - 1, view.z});
}

Camera::Ray Camera::rayThrough(const Vec2& point) const {
    Vec3 near = unproject({point.x, point.y, -1});
    return {near, unproject({point.x, point.y, 1}) - near};
}
