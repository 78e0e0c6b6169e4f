#pragma once
// The random gift: an offer that only scripts show.
#include "commands/CommandBase.h"

class GetRandPackage : public CommandBase {
public:
    GetRandPackage() : CommandBase("random.gift.refresh") { m_spinner = true; }
    void onReply(const Dictionary& params) override;
};

bool readRandomGift(const Dictionary& gift);     // hands it to the scripts' controller; false: it tells of none
void replaceRandomGift(const Dictionary& gift);  // on its open page too, whose button sells the newest
