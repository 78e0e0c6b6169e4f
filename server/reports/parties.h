#pragma once
// What the writers of reports share: how lords and loot look in them.
#include "reports.h"
#include "server/mail/mailbox.h"
#include "server/wire.h"

namespace server::reports {

Dictionary* portraitOf(const Player& lord);                                       // name, tag and picture as they are now, and his kingdom
Dictionary* strangerOf(const std::string& record, bool isMarching, Place place);  // a horde, a boss or a virtual player
Array* lootOf(const Loot& loot);                                                  // {"t", "v"} each

}  // namespace server::reports
