#pragma once
// Requests about the device's push notices.
#include "commands/CommandBase.h"

// Where the server finds this device: the registration and its service, "id|fcm".
class FCMTokenCommand : public CommandBase {
public:
    explicit FCMTokenCommand(const std::string& registration) : CommandBase("change.user.parseid") {
        putParam("parseRegisterId", registration);
        m_errors = Errors::none;
    }
};

// One of the player's switches.
class PushSettingCommand : public CommandBase {
public:
    PushSettingCommand(int type, int status, int audio);
    const int type, status;
    bool handleRecieve(Dictionary* reply) override;  // callbacks get a result without data; code 24 when refused
};

// The notice that the player tapped to come here; the device forgets it once the server knows.
class PushRecordCommand : public CommandBase {
public:
    PushRecordCommand(const std::string& tag, const std::string& clickData);
    bool handleRecieve(Dictionary* reply) override;
};
