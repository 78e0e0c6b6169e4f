#pragma once
// A figure of bones and pictures, read once and shared by all nodes that show it. data/motion/motion.md tells the files.
#include "engine/base/geometry.h"
#include "engine/gfx/blend.h"
#include "engine/gfx/texture.h"
#include <string_view>

// The pictures that figures are made of, by name, on one or more textures.
class SkeletonAtlas : public Ref {
public:
    static SkeletonAtlas* load(const std::string& file);  // autoreleased; null and one log line when missing or damaged
    static SkeletonAtlas* parse(std::string_view text, const std::string& file);

    struct Region {
        CCSafeObject<Texture> texture;
        Rect rect;  // pixels from the upper left corner
    };
    const Region* find(const std::string& name) const;

private:
    std::unordered_map<std::string, Region> m_regions;
};

class SkeletonData : public Ref {
public:
    // Autoreleased; null and one log line when missing or damaged. A picture that the atlas lacks is left out.
    static SkeletonData* load(const std::string& file, SkeletonAtlas* atlas, float scale = 1);
    static SkeletonData* parse(std::string_view json, const std::string& file, SkeletonAtlas* atlas, float scale = 1);

    struct Pose {
        Vec2 position;
        float rotation = 0;  // degrees counterclockwise
        Vec2 scale{1, 1};
        Affine matrix() const;
    };
    struct Bone {
        std::string name;
        int parent = -1;  // stands before its children
        Pose pose;
    };
    struct Slot {
        std::string name;
        int bone = 0, picture = -1;  // -1: nothing
        Color4F color{1, 1, 1, 1};
        BlendFunc blend = kBlendNormal;
    };
    struct Picture {
        CCSafeObject<Texture> texture;
        Affine place;     // on the bone
        Rect rect, part;  // around its middle; of the texture, 0 to 1
    };

    struct Track {
        enum Set : uint8_t { rotation, move, scale, color, picture, order };
        struct Key {
            enum Course : uint8_t { even, step, bezier };
            float time = 0;
            std::array<float, 4> values{};  // picture: its number; order: place in `orders`
            Course course = even;           // on to the next key
            std::array<float, 4> curve{};
        };
        Set set = rotation;
        int target = 0;  // bone or slot
        std::vector<Key> keys;
        std::array<float, 4> at(float time) const;
    };
    struct Animation {
        float length = 0;
        std::vector<Track> tracks;
        std::vector<std::vector<int>> orders;  // slots from back to front
    };

    const std::vector<Bone>& bones() const { return m_bones; }
    const std::vector<Slot>& slots() const { return m_slots; }
    const Animation* findAnimation(const std::string& name) const;
    std::vector<std::string> animationNames() const;
    int findSkin(const std::string& name) const;  // -1: none
    int lastSkin() const { return int(m_skins.size()) - 1; }
    const Picture* find(int skin, int slot, int picture) const;  // what a skin lacks is in "default"
    float getScale() const { return m_scale; }
    const std::string& getFile() const { return m_file; }

private:
    friend struct SkeletonReader;
    using Skin = std::unordered_map<uint32_t, Picture>;  // by slot and picture
    std::vector<Bone> m_bones;
    std::vector<Slot> m_slots;
    std::vector<std::pair<std::string, Skin>> m_skins;
    std::map<std::string, Animation> m_animations;
    float m_scale = 1;
    std::string m_file;
};
