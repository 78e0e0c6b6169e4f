#include "java_network.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/net/JavaNet.h"
#include "controller/net/SimpleNetController.h"
#include "engine/host/java_bridge.h"
#include "engine/host/settings.h"

namespace {
using Args = std::vector<JavaValue>;
std::string text(const JavaValue& value) { return std::get<std::string>(value); }
Dictionary* dictionary(const JavaValue& value) { return fromHandle<Dictionary>(std::get<long long>(value)); }

void provideClient(const std::string& className, const std::string& suffix, void (*onResponse)(Dictionary*)) {
    auto zone = std::make_shared<std::string>();
    auto* client = new SimpleNetController(SimpleNetController::Transport::tcp,
                                           {
                                               onResponse,
                                               [suffix] { postNotification("NConnected" + suffix); },
                                               [suffix] { postNotification("NConnectionLost" + suffix); },
                                           });
    const auto provide = [&](const char* name, JavaFunction function) {
        JavaBridge::getInstance().provide(className, name, std::move(function));
    };
    provide("connect", [=](const Args& args) -> JavaValue {
        *zone = text(args[2]);
        client->connect(text(args[0]), std::get<int>(args[1]));
        return {};
    });
    provide("disconnect", [=](const Args&) -> JavaValue {
        client->disconnect();
        return JavaValue();
    });
    provide("isConnected", [=](const Args&) -> JavaValue { return client->isConnected(); });
    provide("send", [=](const Args& args) -> JavaValue {
        client->send(text(args[0]), dictionary(args[1]));
        return JavaValue();
    });
    provide("login", [=](const Args& args) -> JavaValue {
        client->login(text(args[1]), text(args[2]), *zone, dictionary(args[0]));
        return JavaValue();
    });
    provide("logout", [=](const Args&) -> JavaValue {
        client->doLogout();
        return JavaValue();
    });
    provide("joinRoom", [](const Args&) -> JavaValue { return {}; });
}
}

void provideJavaNetwork() {
    UserDefault& settings = UserDefault::getInstance();
    if (settings.getStringForKey("snc").empty()) settings.setBoolForKey("snc", true);
    static bool done = false;
    if (std::exchange(done, true)) return;
    provideClient("org/ostrel/VQ/Net", "", javaNet::onResponse);
    provideClient("org/ostrel/VQ/NetAdvanced", "_Advanced", javaNet::onAdvancedResponse);
    JavaBridge::getInstance().provide("org/ostrel/VQ/Net", "queryLoginParam", [](const Args& args) -> JavaValue {
        javaNet::doLogin(fromHandle<Ref>(std::get<long long>(args[1])));
        return {};
    });
    for (const char* question : {"isNetworkAvailable", "isWifiEnabled"})
        JavaBridge::getInstance().provide("org/ostrel/VQ/Jni", question, [](const Args&) -> JavaValue { return true; });
}
