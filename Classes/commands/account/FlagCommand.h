#pragma once
// The flag that the player flies.
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/CommandBase.h"
#include "records/account/notices.h"
#include "records/data.h"

class SetCountryFlagCommand : public CommandBase {
public:
    explicit SetCountryFlagCommand(const std::string& country) : CommandBase("set.countryflag"), m_country(country) {
        with("flag", country)->askAgain();
        m_errors = Errors::hint;
    }
    void onReply(const Dictionary&) override {
        player().countryFlag = m_country;
        postNotification(notice::flagChanged);
    }

private:
    std::string m_country;
};
