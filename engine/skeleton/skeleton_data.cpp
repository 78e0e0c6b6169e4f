/*
 * Turns two kinds of text into the parts of a figure: an atlas that names rectangles on textures,
 * and a JSON skeleton. The atlas has to be there first, since the skins copy their pictures from
 * it while the skeleton is read. SkeletonReader goes through bones, slots, skins and animations in
 * this order, because the later parts look up names of the earlier ones. It throws at the first
 * damage, which parse turns into a log line and null. After that the lookups and Track::at only
 * read.
 */
#include "skeleton_data.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/json.h"

static constexpr float kShortest = 0.025f;  // of an animation: one frame, so that a still figure ends its rounds as well

SkeletonAtlas* SkeletonAtlas::load(const std::string& file) { return parseFile<SkeletonAtlas>(file); }

SkeletonAtlas* SkeletonAtlas::parse(std::string_view text, const std::string& file) {
    auto* atlas = autoreleased(new SkeletonAtlas());
    CCSafeObject<Texture> page;
    bool begun = false;
    int number = 0;
    for (std::string_view line : splitText(text, "\n")) {
        ++number;
        line = trimmed(line);
        if (line.empty()) continue;
        // A page holds for all the lines after it, up to the next one.
        if (line.starts_with("page ")) {
            page = TextureCache::getInstance().addImage(std::string(line.substr(5)));  // a missing one is logged there
            begun = true;
            continue;
        }
        // The name may hold spaces: the four numbers are the last words.
        float place[4];
        bool good = begun;
        // Takes the numbers from the right: `big hand 0 10 64 32` gives 32, 64, 10 and 0 and
        // leaves `big hand` as the name. Too few words, or no name before the numbers, make the
        // line bad, and so does a line before the first page.
        for (int i = 3; i >= 0 && good; --i) {
            size_t space = line.rfind(' ');
            good = space != line.npos && space > 0;
            if (!good) break;
            place[i] = float(toDouble(line.substr(space + 1)));
            line = line.substr(0, space);
        }
        Rect rect = good ? Rect(place[0], place[1], place[2], place[3]) : Rect();
        // A picture needs an area and has to lie within its texture. The right and lower ends can
        // be checked only when the texture is there. One bad line gives up the whole atlas.
        if (!good || rect.getMinX() < 0 || rect.getMinY() < 0 || rect.size.width <= 0 || rect.size.height <= 0 ||
            (page && (rect.getMaxX() > page->getPixelsWide() || rect.getMaxY() > page->getPixelsHigh()))) {
            logWarn("{}:{}: no picture of a texture", file, number);
            return nullptr;
        }
        // Pictures of a missing texture are checked but not kept, so find gives null for them and
        // the skins leave them out. Of two equal names the first stays.
        if (page) atlas->m_regions.try_emplace(std::string(line), Region{page, rect});
    }
    // A page without pictures is still an atlas; a text without any page isn't.
    if (begun) return atlas;
    logWarn("{}: no atlas", file);
    return nullptr;
}

const SkeletonAtlas::Region* SkeletonAtlas::find(const std::string& name) const { return findIn(m_regions, name); }

// Scales first, then turns, then moves. With a rotation of 90 and a scale of (2, 1) the point (1,
// 0) goes to (0, 2) and (0, 1) to (-1, 0), before the position is added.
Affine SkeletonData::Pose::matrix() const {
    float c = std::cos(toRadians(rotation)), s = std::sin(toRadians(rotation));
    return {c * scale.x, s * scale.x, -s * scale.y, c * scale.y, position.x, position.y};
}

const SkeletonData::Animation* SkeletonData::findAnimation(const std::string& name) const { return findIn(m_animations, name); }

std::vector<std::string> SkeletonData::animationNames() const {
    std::vector<std::string> names;
    for (auto& [name, animation] : m_animations) names.push_back(name);
    return names;
}

int SkeletonData::findSkin(const std::string& name) const {
    for (size_t i = 0; i < m_skins.size(); ++i)
        if (m_skins[i].first == name) return int(i);
    return -1;
}

// Slot 2 and picture 5 give 0x20005. Both have to stay below 65536 or keys would collide;
// readSlots and SkeletonReader::picture see to that.
static uint32_t skinKey(int slot, int picture) { return uint32_t(slot) << 16 | uint32_t(picture); }

const SkeletonData::Picture* SkeletonData::find(int skin, int slot, int picture) const {
    // As a key, -1 would spill over the bits of the slot.
    if (picture < 0) return nullptr;
    // Either number may be -1, for no skin at all or no `default`, and is passed over then.
    for (int each : {skin, findSkin("default")}) {
        if (each < 0 || each >= int(m_skins.size())) continue;
        auto found = m_skins[each].second.find(skinKey(slot, picture));
        if (found != m_skins[each].second.end()) return &found->second;
    }
    return nullptr;
}

// The height at x of a Bezier curve from (0, 0) to (1, 1).
static float curveHeight(const std::array<float, 4>& c, float x) {
    // Both x and height depend on t, so the t that belongs to x is sought first, by halving: 14
    // rounds narrow it down to 1/16384. `c` holds the two inner points as x, y, x, y. With {0, 0,
    // 1, 1} an x of 0.5 leads to a t of about 0.5 and a height of about 0.5.
    float low = 0, high = 1, t = 0.5f;
    for (int i = 0; i < 14; ++i, t = (low + high) / 2) {
        float u = 1 - t;
        (3 * u * u * t * c[0] + 3 * u * t * t * c[2] + t * t * t < x ? low : high) = t;
    }
    float u = 1 - t;
    return 3 * u * u * t * c[1] + 3 * u * t * t * c[3] + t * t * t;
}

// Finds the first key later than `time` and works from the one before it. Of several keys at the
// same time the last one counts. Before the first key and after the last one their own values
// hold. There must be at least one key and they must be sorted, which readTrack makes sure of.
std::array<float, 4> SkeletonData::Track::at(float time) const {
    auto next = std::upper_bound(keys.begin(), keys.end(), time, [](float t, const Key& key) { return t < key.time; });
    if (next == keys.begin()) return next->values;
    const Key& key = next[-1];
    // Pictures and orders are numbers of things and can't be mixed, so they jump whatever their
    // course says. The comparison needs them to stay the last two of Set.
    if (next == keys.end() || key.course == Key::step || set >= picture) return key.values;
    // The next key is later than `time` and this one isn't, so the divisor is above zero. With
    // keys at 1 and 3 a time of 1.5 gives 0.25; values of 10 and 20 then become 12.5.
    float part = (time - key.time) / (next->time - key.time);
    if (key.course == Key::bezier) part = curveHeight(key.curve, part);
    std::array<float, 4> values;
    for (int i = 0; i < 4; ++i) values[i] = key.values[i] + (next->values[i] - key.values[i]) * part;
    return values;
}

// --- the file

struct SkeletonReader {
    // Thrown by need from any depth and caught in SkeletonData::parse, so the methods between them
    // pass no errors on.
    struct Damaged {
        std::string what;
    };

    SkeletonData& data;
    SkeletonAtlas* atlas;
    // From names to places in m_bones and m_slots, and to the numbers of pictures. They are needed
    // only while reading.
    std::unordered_map<std::string, int> bones, slots, pictures;

    static void need(bool condition, std::string_view what, const std::string& name = {}) {
        if (!condition) throw Damaged{fmt::format("{} {}", what, name)};
    }
    static int find(const std::unordered_map<std::string, int>& names, const std::string& name, const char* what) {
        auto found = names.find(name);
        need(found != names.end(), what, name);
        return found->second;
    }
    static float number(const Value& value, float absent = 0) {
        float result = value.asFloat(absent);
        need(std::isfinite(result), "a number is too large");
        return result;
    }
    static SkeletonData::Pose pose(const Value& json) {
        return {{number(json["x"]), number(json["y"])}, number(json["rotation"]), {number(json["scaleX"], 1), number(json["scaleY"], 1)}};
    }
    // Pictures are told apart by a number.
    int picture(const Value& name) {
        if (name.isNull()) return -1;
        // The size is taken before the name goes in, so new names get 0, 1, 2 and so on, and a
        // known one keeps its number. Slots, skins and tracks share the map, which is how a number
        // in a track finds its picture in a skin.
        int number = pictures.try_emplace(name.asString(), int(pictures.size())).first->second;
        need(number < 1 << 16, "too many pictures");
        return number;
    }

    void readBones(const Value& list) {
        need(list.size() > 0 && list.size() < 1 << 16, "no bones");
        for (size_t i = 0; i < list.size(); ++i) {
            SkeletonData::Bone bone{list[i]["name"].asString(), -1, pose(list[i])};
            // The map holds only the bones read so far, and this one goes in after the lookup. So
            // a parent has the smaller index and no bone can be its own ancestor.
            // SkeletonNode::pose relies on it to work out all bones in one pass.
            if (list[i].has("parent")) bone.parent = find(bones, list[i]["parent"].asString(), "no bone before it is called");
            need(bones.try_emplace(bone.name, int(i)).second, "two bones are called", bone.name);
            data.m_bones.push_back(std::move(bone));
        }
    }

    void readSlots(const Value& list) {
        need(list.size() < 1 << 16, "too many slots");
        for (size_t i = 0; i < list.size(); ++i) {
            const Value& json = list[i];
            SkeletonData::Slot slot;
            slot.name = json["name"].asString();
            slot.bone = find(bones, json["bone"].asString(), "no bone is called");
            slot.picture = picture(json["picture"]);
            if (const Value& color = json["color"]) slot.color = {number(color[0]), number(color[1]), number(color[2]), number(color[3])};
            // Any other word leaves the normal blend.
            if (json["blend"].asString() == "add") slot.blend = kBlendAdd;
            need(slots.try_emplace(slot.name, int(i)).second, "two slots are called", slot.name);
            data.m_slots.push_back(std::move(slot));
        }
    }

    void readSkin(const std::string& name, const Value& json) {
        SkeletonData::Skin skin;
        for (size_t i = 0; i < json.size(); ++i) {
            int slot = find(slots, json.keyAt(i), "no slot is called");
            for (size_t k = 0; k < json[i].size(); ++k) {
                const Value& place = json[i][k];
                const std::string& name = json[i].keyAt(k);
                // Slots and tracks call the picture by the key; `picture` may name another region
                // of the atlas, so that two skins show different things under one name.
                auto* region = atlas ? atlas->find(place["picture"].asString(name)) : nullptr;
                // No entry is made, so SkeletonData::find goes on to the `default` skin.
                if (!region) continue;
                Size size = region->rect.size;
                // From pixels to shares of the texture: 64 pixels from x 128 on, in a texture 256
                // wide, become 0.25 from 0.5 on.
                float wide = 1.f / region->texture->getPixelsWide(), high = 1.f / region->texture->getPixelsHigh();
                // The rectangle lies around zero, so that the place turns and scales it about its
                // middle: 64 by 32 pixels begin at (-32, -16).
                SkeletonData::Picture entry{
                    region->texture,
                    pose(place).matrix(),
                    {Vec2(size.width, size.height) * -0.5f, size},
                    {region->rect.origin.x * wide, region->rect.origin.y * high, size.width * wide, size.height * high}};
                skin.try_emplace(skinKey(slot, picture(name)), std::move(entry));
            }
        }
        data.m_skins.emplace_back(name, std::move(skin));
    }

    // Keeps the order in the animation and returns its index, which readTrack stores as the value
    // of the key.
    int readOrder(const Value& names, SkeletonData::Animation& animation) {
        std::vector<int> order;
        std::vector<bool> there(slots.size());
        for (size_t i = 0; i < names.size(); ++i) {
            order.push_back(find(slots, names[i].asString(), "no slot is called"));
            there[order.back()] = true;
        }
        // The right count with no slot left out means that each stands there once. For three
        // slots, 0 2 2 has the right count but lacks 1. Drawing needs this, as it takes one slot
        // from the order for each step.
        need(order.size() == slots.size() && std::find(there.begin(), there.end(), false) == there.end(), "an order lacks slots");
        animation.orders.push_back(std::move(order));
        return int(animation.orders.size()) - 1;
    }

    SkeletonData::Track readTrack(const Value& json, SkeletonData::Animation& animation) {
        using Track = SkeletonData::Track;
        struct Row {
            const char* name;
            Track::Set set;
            size_t values;
            const char* target;
        };
        // Says for each set how many values a key carries and which map its target is looked up
        // in.
        static constexpr Row rows[] = {{"rotation", Track::rotation, 1, "bone"},
                                       {"move", Track::move, 2, "bone"},
                                       {"scale", Track::scale, 2, "bone"},
                                       {"color", Track::color, 4, "slot"},
                                       {"picture", Track::picture, 1, "slot"},
                                       {"order", Track::order, 1, ""}};
        std::string set = json["set"].asString();
        const Row* row = std::find_if(std::begin(rows), std::end(rows), [&](const Row& each) { return each.name == set; });
        need(row != std::end(rows), "nothing to set is called", set);
        Track track{row->set, 0, {}};
        // The first letter decides between bones and slots. An order concerns the whole figure and
        // keeps target 0.
        if (*row->target) track.target = find(*row->target == 'b' ? bones : slots, json[row->target].asString(), "a track has no target");
        const Value& keys = json["keys"];
        need(keys.size() > 0, "a track has no keys");
        track.keys.resize(keys.size());
        for (size_t i = 0; i < keys.size(); ++i) {
            Track::Key& key = track.keys[i];
            // A key is a list of its time, its values and perhaps a course: for `move`, [0.5, 10,
            // 20, "step"] is the time 0.5, the values 10 and 20, and the course at index 3.
            key.time = number(keys[i][0]);
            // Equal times are allowed and make a jump. A step back is not, since Track::at
            // searches by halves.
            need(keys[i].size() > row->values && (i == 0 || key.time >= track.keys[i - 1].time), "keys are out of order");
            for (size_t k = 0; k < row->values; ++k) {
                const Value& value = keys[i][k + 1];
                key.values[k] = track.set == Track::picture ? float(picture(value))
                                : track.set == Track::order ? float(readOrder(value, animation))
                                                            : number(value);
            }
            const Value& course = keys[i][row->values + 1];
            if (course.size() == 4) {
                key.course = Track::Key::bezier;
                for (int k = 0; k < 4; ++k) key.curve[k] = number(course[k]);
            } else if (course.asString() == "step") {
                key.course = Track::Key::step;
            }
        }
        // A key beyond the stated length makes the animation longer, so that it is still reached.
        animation.length = std::max(animation.length, track.keys.back().time);
        return track;
    }

    void read(const Value& json) {
        need(json.kind() == Value::Kind::map, "no skeleton");
        readBones(json["bones"]);
        readSlots(json["slots"]);
        const Value &skins = json["skins"], &animations = json["animations"];
        for (size_t i = 0; i < skins.size(); ++i) readSkin(skins.keyAt(i), skins[i]);
        for (size_t i = 0; i < animations.size(); ++i) {
            // The length has to be above zero: with 0 a looping entry would never leave the loop
            // in SkeletonNode::advance, and fmod in apply would give no number.
            SkeletonData::Animation animation{std::max(number(animations[i]["length"]), kShortest), {}, {}};
            const Value& tracks = animations[i]["tracks"];
            for (size_t k = 0; k < tracks.size(); ++k) animation.tracks.push_back(readTrack(tracks[k], animation));
            data.m_animations.try_emplace(animations.keyAt(i), std::move(animation));
        }
    }
};

SkeletonData* SkeletonData::load(const std::string& file, SkeletonAtlas* atlas, float scale) {
    return parseFile<SkeletonData>(file, atlas, scale);
}

SkeletonData* SkeletonData::parse(std::string_view json, const std::string& file, SkeletonAtlas* atlas, float scale) {
    auto* data = autoreleased(new SkeletonData());
    data->m_scale = scale;
    data->m_file = file;
    std::string fault;
    try {
        SkeletonReader{*data, atlas, {}, {}, {}}.read(Value::parse(json, &fault));
        return data;
    } catch (const SkeletonReader::Damaged& damage) {
        // A fault in the JSON itself tells more than the damage that followed from it, so it is
        // preferred.
        logWarn("{}: damaged skeleton: {}", file, fault.empty() ? std::string(damage.what) : fault);
        // The half-filled data is autoreleased and needs no cleaning up here.
        return nullptr;
    }
}
