#pragma once
// The hire camp's requests. Its window is a script's, which hears of each result.
#include "commands/CommandBase.h"

class HireArmyRefreshCommand : public CommandBase {
public:
    HireArmyRefreshCommand();
    void onReply(const Dictionary& params) override;
};

class HireArmyCommand : public CommandBase {
public:
    // `useGold`: they come at once. `goldRes`: gold stands in for missing resources.
    HireArmyCommand(const std::string& itemId, bool useGold, bool goldRes) : CommandBase("hire.army", kOncePerName) {
        m_errors = Errors::hint;
        putParam("itemId", itemId);
        putParam("useGold", useGold);
        putParam("goldRes", goldRes);
    }
    void onReply(const Dictionary& params) override;
    void undo() override;
};

void readHireShop(const Dictionary& shop);
void readHirePrices(const Dictionary& reply);  // of a new day
struct HireArmyCompleteCommand : CommandBase {
    explicit HireArmyCompleteCommand(const std::string& queueUuid) : CommandBase("hire.army.complete") { putParam("uuid", queueUuid); }
    void onReply(const Dictionary& reply) override;
};
