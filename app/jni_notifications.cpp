// Functions that the app's Java part calls: notifications and settings. They may come on any thread; the game hears of them on its own.
#include "Ext/CCSafeNotificationCenter.h"
#include "app/jni_natives.h"
#include "engine/base/values.h"
#include "engine/host/settings.h"

static void post(std::string name, std::optional<std::string> argument = {}) {
    onGameThread([name = std::move(name), argument = std::move(argument)] {
        postNotification(name, argument ? String::create(*argument) : nullptr);
    });
}

JAVA_FUNCTION(void, org_orlix_ext_Native_nativePostNotification, jstring name) { post(fromJavaText(env, name)); }
JAVA_FUNCTION(void, org_orlix_ext_Native_nativePostNotificationArgs, jstring name, jstring argument) {
    post(fromJavaText(env, name), fromJavaText(env, argument));
}

JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetConfig, jstring key, jstring value) {
    UserDefault::getInstance().setStringForKey(fromJavaText(env, key), fromJavaText(env, value));
    UserDefault::getInstance().flush();
}
JAVA_FUNCTION(jstring, org_orlix_ext_Native_nativeGetConfig, jstring key) {
    return static_cast<jstring>(toJavaText(env, UserDefault::getInstance().getStringForKey(fromJavaText(env, key))));
}
