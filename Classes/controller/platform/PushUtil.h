#pragma once
// Tells the server the device's push registration, once both it and the player are there.
#include "engine/base/ref.h"
#include <string>

class PushUtil : public Ref {
public:
    static PushUtil* getInstance();
    void onRegisterdAccount(const std::string& kind, const std::string& registerId, const std::string& extra);  // kind: "fcm", "bd", "xg"
    void onLoginComplete();  // each time the city comes on screen
    void asyncAccount();

    // --- for features to come; nobody uses these yet
    void onRegisterdParseAccount(const std::string& parseId, const std::string& kind);

private:
    std::string m_kind, m_registerId, m_extra, m_parseId;
    bool m_pending = false;
};
