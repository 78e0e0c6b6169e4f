#pragma once
// How a feature plugs into the game: its own file adds rows here, and `registerFeatures` (Features.cpp) is the one list of features.
// The core never includes a feature's header.
#include "engine/base/values.h"
#include <source_location>
#include <span>
#include <type_traits>

class PopupBaseView;

struct SceneRequest {
    int id = 0, pointIndex = -1, mapType = 0, worldArg = -1;
};
struct SceneRow {
    int id;
    Node* (*create)(const SceneRequest&);  // the layer
    bool keepsHud;
    bool animated;      // clouds, unless it comes from the loading screen
    void (*backKey)();  // null: nothing; popups come first
};

// What a push does: nothing when its parameters are missing, unless the handler takes none.
class PushHandler {
public:
    template <class Handler> constexpr PushHandler(Handler handler) {
        if constexpr (std::is_invocable_v<Handler>) m_plain = handler;
        else m_handler = handler;
    }
    void operator()(Dictionary* params) const {
        if (m_plain) m_plain();
        else if (params) m_handler(params);
    }

private:
    void (*m_plain)() = nullptr;
    void (*m_handler)(Dictionary* params) = nullptr;
};
struct PushRow {
    const char* name;
    PushHandler handle;
    bool beforeInit = false;  // also while the init data are still missing
};

// What follows a notice, whatever is on screen.
struct NoticeRow {
    const char* name;
    void (*handle)(Ref* posted);  // null: nothing came with it
};

// A section of the init reply. Steps run in the order of their numbers; within one, in the order of registration.
struct InitRow {
    int step;
    const char* key;                                // "": the whole reply
    void (*parse)(Ref* section, Dictionary* init);  // called only when the key is there, unless it is ""
};

struct WindowRow {
    const char* name;
    PopupBaseView* (*open)();  // makes it with sample data and opens it; null: refused
    // What the sample city needs first, as commands of the driver: "server wound 107000 400; server units 107100 20". Windows with the
    // same fixture share one game in the tests.
    const char* fixture = "";
    int level = 12;           // of the sample city, in tests and contact sheets
    bool neighbours = false;  // tests begin with an empty kingdom otherwise
};

struct LogoutRow {
    int order;
    void (*purge)();  // forgets the old player
};

namespace features {
void add(std::span<const SceneRow> rows);
void add(std::span<const PushRow> rows, std::source_location caller = std::source_location::current());
void add(std::span<const NoticeRow> rows);
void add(std::span<const InitRow> rows);
void add(std::span<const WindowRow> rows, std::source_location caller = std::source_location::current());
void add(std::span<const LogoutRow> rows);

const SceneRow* scene(int id);
const PushRow* push(const std::string& name);
const std::vector<const InitRow*>& initRows(int step);
// Sorted by name. A window belongs to the feature in whose folder its row was added; "": those of all.
std::vector<const WindowRow*> windows(std::string_view feature = {});
const char* sourceOf(const WindowRow* row);                    // the file that lists it
std::vector<const PushRow*> pushes(std::string_view feature);  // likewise; "": those of features without windows
void purgeForLogout();
}

void registerFeatures();  // once, at start
