#pragma once
// The network client in the app's Java part: a connection for each of its two classes. Its answers come by the exported functions
// (app/jni_net.cpp), which take dictionaries and requests as addresses, each with a reference.
#include "engine/base/values.h"

class JavaNet {
public:
    explicit JavaNet(const char* className) : m_class(className) {}
    static JavaNet& main();      // org/ostrel/VQ/Net
    static JavaNet& advanced();  // org/ostrel/VQ/NetAdvanced: the kingdom that the player visits

    bool isThere() const;
    void connect(const std::string& host, int port, const std::string& zone);
    void disconnect();
    bool isConnected() const;
    void send(const std::string& command, Dictionary* params);
    void login(Dictionary* params, const std::string& user, const std::string& password);
    void logout();
    void joinRoom(const std::string& name);

    // Lets the Java part add to a login that another client sends; it answers by nativeDoLogin. False: it doesn't care.
    static bool queryLoginParam(Dictionary* params, Ref* login);

private:
    const char* m_class;
};

// What the Java part's calls mean; the desktop's stand-in makes them too.
namespace javaNet {
void onResponse(Dictionary* reply);  // of the main connection; ignored while the native client has the line
void onAdvancedResponse(Dictionary* reply);
void doLogin(Ref* login);  // the login that queryLoginParam had; gives up its reference
}

template <class T> T* fromHandle(long long handle) { return reinterpret_cast<T*>(handle); }
inline long long toHandle(Ref* object) { return reinterpret_cast<long long>(object); }
