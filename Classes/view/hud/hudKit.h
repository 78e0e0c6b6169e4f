#pragma once
// What the HUD's own sources share.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "UIComponent.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "records/data.h"

// Binds members and handlers of a part that the layout calls by the same names: `BIND_PART(m_chatBG, onMailClick);`
#define BIND_PART(...)                                                      \
    do {                                                                    \
        static constexpr Binding<W> table[] = {SAME_NAMES(W, __VA_ARGS__)}; \
        layout.bind(m_hud, table);                                          \
    } while (false)

namespace hud {
using W = UIComponent;

inline int mainLevel() { return buildings().getMainCityLv(); }
inline int sceneId() { return sceneSwitch().currentSceneId; }
inline bool isWindowOpen() { return popups().getCurrViewCount() > 0; }

inline void confirmSound() { sounds().playEffects("ui_confirm"); }
inline void reportScreen(const char* name) { tracking().changeScreen(name); }
inline void hint(const std::string& text) { toastText(text); }

// For a notice that is useless without its object.
template <class T> void observe(Observers& observers, const char* name, std::function<void(T*)> callback) {
    observers.onAny(name, [name, callback = std::move(callback)](Ref* object) {
        if (auto* fitting = dynamic_cast<T*>(object)) callback(fitting);
        else logWarn("{} came without what it should carry", name);
    });
}

void lockCamera(bool locked);
std::string gameUid();  // of the account on this device

// What outlives the HUD, which is built anew after each battle. It ends with the logout.
struct Session {
    bool begun = false;
    int levelRequests = 0;
    int storyPlot = 0;
    double leaderAskedAt = 0;  // world seconds
    bool iconsFolded = false, googleSigned = false;
};
Session& session();
}
