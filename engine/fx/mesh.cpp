/*
 * Turns JSON texts into jointed figures and their movements, and draws a posed figure as flat
 * triangles. While a text is read, a failed check throws Damaged, which readFile turns into a log
 * line and null. pose() works out a matrix for each bone and marks the placed points as stale;
 * draw() calls place(), which turns, lights and sorts them again only if the pose or the rotation
 * has changed. A node needs initWithModel before it is posed or drawn, as both read the model.
 */
#include "mesh.h"
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"
#include "engine/host/files.h"
#include "engine/host/json.h"

// Counted over all parts together, since place() numbers the points of the whole model in 16 bits;
// it must stay below 65536.
static constexpr size_t kMostPoints = 20000;  // of a model

namespace {
struct Damaged {
    const char* what;
};
// Only for code that runs inside readFile, which catches what this throws.
void need(bool condition, const char* what) {
    if (!condition) throw Damaged{what};
}

Vec3 vectorAt(const Value& numbers, size_t first) {
    Vec3 v{numbers[first].asFloat(), numbers[first + 1].asFloat(), numbers[first + 2].asFloat()};
    // An infinity would become NaN in the matrices, and NaN depths break the order that std::sort
    // relies on in place().
    need(std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z), "a number is too large");
    return v;
}

template <class T, class Read> T* readFile(std::string_view json, const std::string& file, Read read) {
    // Autoreleased before reading, so an object left half filled by a failed check goes with the
    // pool and is never returned.
    auto* object = autoreleased(new T());
    try {
        Value value = Value::parse(json);
        need(value.kind() == Value::Kind::map, "no model");
        read(value, *object);
        return object;
    } catch (const Damaged& damage) {
        logWarn("{}: damaged model: {}", file, damage.what);
        return nullptr;
    }
}

void readPart(const Value& json, const std::vector<MeshBone>& bones, size_t& points, MeshModel::Part& part) {
    std::string bone = json["bone"].asString();
    auto found = std::find_if(bones.begin(), bones.end(), [&](const MeshBone& each) { return each.name == bone; });
    need(found != bones.end(), "a part has no bone");
    part.bone = int(found - bones.begin());
    const Value &places = json["points"], &triangles = json["triangles"], &colors = json["colors"];
    // The total runs on from part to part. Places and colours are flat lists, three numbers a
    // point: 9 places are 3 points and need 9 colour numbers.
    points += places.size() / 3;
    need(places.size() > 0 && places.size() % 3 == 0 && colors.size() == places.size() && points <= kMostPoints,
         "points and colours don't match, or are too many");
    for (size_t i = 0; i < places.size(); i += 3) {
        part.points.push_back(vectorAt(places, i));
        part.colors.push_back({uint8_t(colors[i].asInt()), uint8_t(colors[i + 1].asInt()), uint8_t(colors[i + 2].asInt())});
    }
    part.normals.resize(part.points.size());
    need(triangles.size() % 3 == 0, "a triangle lacks corners");
    for (size_t i = 0; i < triangles.size(); i += 3) {
        int corners[3];
        for (int k = 0; k < 3; ++k) {
            corners[k] = triangles[i + k].asInt(-1);
            need(corners[k] >= 0 && corners[k] < int(part.points.size()), "a triangle has a corner that isn't there");
            part.triangles.push_back(uint16_t(corners[k]));
        }
        // The cross product is twice as long as the triangle's area, so large triangles weigh more
        // in the sum at each corner. The sums are left unscaled; place() divides by their length.
        // A point without a triangle keeps a zero normal.
        Vec3 a = part.points[corners[0]], normal = (part.points[corners[1]] - a).cross(part.points[corners[2]] - a);
        for (int corner : corners) part.normals[corner] = part.normals[corner] + normal;
    }
}

// Leaves out the translation, since a normal is a direction. It suits matrices made of rotations
// and translations; a scale would tilt the normals.
Vec3 turned(const Mat4& m, Vec3 v) {
    return {m.m[0] * v.x + m.m[4] * v.y + m.m[8] * v.z,
            m.m[1] * v.x + m.m[5] * v.y + m.m[9] * v.z,
            m.m[2] * v.x + m.m[6] * v.y + m.m[10] * v.z};
}
Mat4 rotation(Vec3 degrees) {
    // Applied to a point from right to left: first z, then y, then x.
    return Mat4::rotationX(toRadians(degrees.x)) * Mat4::rotationY(toRadians(degrees.y)) * Mat4::rotationZ(toRadians(degrees.z));
}
}

MeshModel* MeshModel::load(const std::string& file) { return parseFile<MeshModel>(file); }
MeshClip* MeshClip::load(const std::string& file) { return parseFile<MeshClip>(file); }

MeshModel* MeshModel::parse(std::string_view json, const std::string& file) {
    return readFile<MeshModel>(json, file, [](const Value& value, MeshModel& model) {
        const Value &bones = value["bones"], &parts = value["parts"];
        for (size_t i = 0; i < bones.size(); ++i) {
            MeshBone bone{bones[i]["name"].asString(), -1, vectorAt(bones[i]["at"], 0)};
            std::string parent = bones[i]["parent"].asString();
            // Only bones already read are searched, so a parent always has the lower index; pose()
            // relies on this to get by with one pass.
            for (size_t k = 0; k < i && !parent.empty(); ++k)
                if (model.bones[k].name == parent) bone.parent = int(k);
            need(parent.empty() || bone.parent >= 0, "a bone stands before its parent");
            model.bones.push_back(std::move(bone));
        }
        need(!model.bones.empty() && parts.size() > 0, "it is empty");
        size_t points = 0;
        for (size_t i = 0; i < parts.size(); ++i) readPart(parts[i], model.bones, points, model.parts.emplace_back());
    });
}

MeshClip* MeshClip::parse(std::string_view json, const std::string& file) {
    return readFile<MeshClip>(json, file, [](const Value& value, MeshClip& clip) {
        clip.length = value["length"].asFloat();
        need(std::isfinite(clip.length) && clip.length > 0, "it has no length");
        const Value& tracks = value["tracks"];
        for (size_t i = 0; i < tracks.size(); ++i) {
            auto& keys = clip.tracks[tracks.keyAt(i)];
            for (size_t k = 0; k < tracks[i].size(); ++k) {
                const Value& key = tracks[i][k];
                // Seven numbers a key: the time, three angles in degrees, three of the move.
                keys.push_back({key[0].asFloat(), vectorAt(key, 1), vectorAt(key, 4)});
                // pose() searches the keys by halves and needs them in order. Equal times are
                // allowed and make a jump.
                need(k == 0 || keys[k].time >= keys[k - 1].time, "keys are out of order");
            }
            need(!keys.empty(), "a track has no keys");
        }
    });
}

// --- the node

MeshNode* MeshNode::create(const std::string& file) {
    MeshModel* model = MeshModel::load(file);
    if (!model) return nullptr;
    auto* node = autoreleased(new MeshNode());
    return node->initWithModel(model) ? node : nullptr;
}

bool MeshNode::initWithModel(MeshModel* model) {
    m_model = model;
    m_bones.resize(model->bones.size());
    // An empty clip has no tracks, so each bone stands unturned at its own position.
    pose(MeshClip(), 0);
    return true;
}

void MeshNode::pose(const MeshClip& clip, float time) {
    // A rotation no node has, so that place() doesn't take the old points for the new pose.
    m_placedAt.x = -1e9f;
    for (size_t i = 0; i < m_bones.size(); ++i) {
        const MeshBone& bone = m_model->bones[i];
        Vec3 turn, move;
        if (auto found = clip.tracks.find(bone.name); found != clip.tracks.end()) {
            auto& keys = found->second;
            auto next = std::upper_bound(keys.begin(), keys.end(), time, [](float t, const MeshClip::Key& key) { return t < key.time; });
            // Before the first key both ends are the first, after the last both are the last, so
            // the pose holds there. Between keys at 0 and 2 s, a time of 0.5 gives a part of 0.25,
            // softened below to 0.156: a turn from 0 to 90 degrees stands at about 14.
            const auto& from = next == keys.begin() ? *next : next[-1];
            const auto& to = next == keys.end() ? from : *next;
            float part = to.time > from.time ? std::clamp((time - from.time) / (to.time - from.time), 0.f, 1.f) : 0;
            part = part * part * (3 - 2 * part);  // limbs set off and stop softly
            turn = from.rotation + (to.rotation - from.rotation) * part;
            move = from.move + (to.move - from.move) * part;
        }
        // Turns about the bone's joint, then shifts to its place in the parent. The parent's
        // matrix is already that of this pose, as it stands earlier in the list. Points of a part
        // therefore count from the joint of its bone.
        Mat4 own = Mat4::translation(bone.position + move) * rotation(turn);
        m_bones[i] = bone.parent < 0 ? own : m_bones[bone.parent] * own;
    }
}

void MeshNode::place() {
    Vec3 degrees = getRotation3D();
    if (degrees == m_placedAt) return;
    m_placedAt = degrees;
    m_points.clear();
    m_light.clear();
    m_faces.clear();
    // From the upper left, as on all pictures.
    const Vec3 sun{-0.45f, 0.7f, 0.55f};
    Mat4 whole = rotation({degrees.x, degrees.y, -degrees.z});
    Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
    for (auto& part : m_model->parts) {
        Mat4 m = whole * m_bones[part.bone];
        size_t first = m_points.size();
        for (size_t i = 0; i < part.points.size(); ++i) {
            Vec3 point = m.transform(part.points[i]), normal = turned(m, part.normals[i]);
            float length = std::sqrt(normal.dot(normal));
            // From 0.5, for what is turned away or has no normal, to just under 1 when facing the
            // sun, so a lit colour can't pass 255.
            m_light.push_back(0.5f + 0.5f * std::max(0.f, length > 0 ? normal.dot(sun) / length : 0));
            m_points.push_back(point);
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
        for (size_t i = 0; i < part.triangles.size(); i += 3) {
            Face face{0, {}};
            for (int k = 0; k < 3; ++k) face.corners[k] = uint16_t(first + part.triangles[i + k]);
            Vec3 a = m_points[face.corners[0]], b = m_points[face.corners[1]], c = m_points[face.corners[2]];
            // With z towards the eye, corners that run counter-clockwise on screen give a positive
            // z. Backs and triangles seen edge-on are dropped.
            if ((b - a).cross(c - a).z <= 0) continue;
            // The sum sorts as the mean would.
            face.depth = a.z + b.z + c.z;
            m_faces.push_back(face);
        }
    }
    std::sort(m_faces.begin(), m_faces.end(), [](const Face& a, const Face& b) { return a.depth < b.depth; });
    m_bounds = {low, {high.x - low.x, high.y - low.y}};
}

Rect MeshNode::boundingBox() const { return getNodeToParentTransform().bounds(m_bounds); }

void MeshNode::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (!isVisible()) return;
    const Affine& transform = worldTransform(parent, moved);
    renderer.setGlobalZ(getGlobalZOrder());
    draw(renderer, transform);
    // Later nodes must not inherit this one's order.
    renderer.setGlobalZ(0);
}

void MeshNode::draw(Renderer& renderer, const Affine& transform) {
    if (getDisplayedOpacity() == 0) return;
    // Has to come before the test of visibility, which uses the bounds it sets.
    place();
    m_onScreen = renderer.isVisible(transform.bounds(m_bounds));
    if (!m_onScreen) return;
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    vertices.reserve(m_points.size());
    Color3B tint = getDisplayedColor();
    // Runs through the points in the order in which place() stored them, part after part; each
    // part has as many colours as points.
    size_t at = 0;
    for (auto& part : m_model->parts)
        for (Color3B color : part.colors) {
            // For a colour of 200, a tint of 128 and a light of 0.75: 200 * 128 / 255 * 0.75 is
            // 75.3, stored as 75.
            auto lit = [light = m_light[at]](uint8_t c, uint8_t t) { return uint8_t(float(c) * float(t) / 255 * light); };
            Vec2 point = transform * Vec2(m_points[at].x, m_points[at].y);
            vertices.push_back({point.x,
                                point.y,
                                0.5f,
                                0.5f,
                                packColor({lit(color.r, tint.r), lit(color.g, tint.g), lit(color.b, tint.b)}, getDisplayedOpacity())});
            ++at;
        }
    indices.reserve(m_faces.size() * 3);
    for (const Face& face : m_faces) indices.insert(indices.end(), face.corners, face.corners + 3);
    renderer.triangles({}, vertices, indices);
}

PlayMeshClip* PlayMeshClip::create(MeshClip* clip) {
    auto* action = autoreleased(new PlayMeshClip());
    action->m_clip = clip;
    action->m_duration = clip ? clip->length : 0;
    return action;
}

void PlayMeshClip::update(float progress) {
    // The time follows from the share of the action that has passed, so another duration stretches
    // the whole clip. Targets that are no MeshNode are left alone.
    if (auto* node = dynamic_cast<MeshNode*>(m_target); node && m_clip) node->pose(*m_clip, m_clip->length * progress);
}
