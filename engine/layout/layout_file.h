#pragma once
// A layout as its file says it. A file is read once; nodes are made from this form again and again.
#include "engine/base/geometry.h"
#include "engine/scene/actions.h"
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// A length in points. Files are drawn for a window 852 high; `426+0.5` gains half a point with each that it is higher.
struct LayoutLength {
    float base = 0, growth = 0;
    float on(float windowHeight) const { return base + growth * (windowHeight - 852); }
};

struct LayoutItem {
    enum Flag : uint16_t {
        hidden = 1,
        clip = 2,
        gray = 4,
        flipX = 8,
        flipY = 16,
        swallow = 32,
        left = 64,
        right = 128,
        top = 256,
        bottom = 512
    };
    std::string kind, name;            // name: empty for what no code asks for
    int parent = -1;                   // its place in the list; the root has none
    LayoutLength x, y, width, height;  // 0 x 0: as large as its picture or text
    Vec2 anchor;
    std::string frame, text, handler;  // text: by key, or as it stands within quotes
    std::string down, disabled, face, blend;
    Vec2 scale{1, 1}, skew;
    std::optional<Color3B> color, offColor;     // offColor: of a button's letters while it is off
    std::optional<std::array<float, 4>> slice;  // left, right, top, bottom
    float turn = 0, opacity = 255, globalZ = 0, reach = 0;
    float font = 0, border = -1, max = 0;  // 0 and -1: the kind's own
    int z = 0, tag = -1;
    uint16_t flags = 0;
    bool has(Flag flag) const { return flags & flag; }
};

struct LayoutTrack {
    enum Motion : uint8_t { move, scale, turn, fade, color, show, frame, call };
    struct Key {
        float time;
        std::array<float, 3> value{};
        std::string name;             // of a frame, or of the handler to call
        Curve curve = Curve::linear;  // to the next key
        bool step = false;            // or it stays until then
    };
    int item;
    Motion motion;
    std::vector<Key> keys;  // at least one, in order of time
};

struct LayoutTimeline {
    std::string name;
    float seconds = 0;
    bool automatic = false, loop = false;
    std::vector<LayoutTrack> tracks;
};

struct LayoutFile {
    std::string name;
    std::vector<LayoutItem> items;  // parents first; at least the root
    std::vector<LayoutTimeline> timelines;
    bool damaged = false;  // the log has a line about it; what it lacks gets no more

    // From memory, or from the search paths; null when there is none. Lines of other languages are left out.
    static std::shared_ptr<const LayoutFile> load(const std::string& path, const std::string& language);
    static std::shared_ptr<const LayoutFile> parse(std::string_view text, const std::string& name, const std::string& language);
    static void forgetAll();  // after files were replaced
};
