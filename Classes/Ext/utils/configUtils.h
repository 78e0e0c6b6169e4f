#pragma once
// What configuration records and the server's switches say. Whatever isn't there reads as "", an empty dictionary or false.
#include "engine/base/values.h"

namespace CCCommonUtils {
Dictionary* castDict(Ref* object);                                       // an empty one for null and for other kinds
std::string getPropById(const std::string& id, const std::string& key);  // an attribute of a record of the main database
std::string getDiscoveryPropById(const std::string& id, const std::string& key);
std::string getNameById(const std::string& id);  // of an item or any other record, to show
std::string getIcon(const std::string& id);      // picture name

// Null only for an empty name or id.
Dictionary* getDictionaryData(const std::string& groupId, int type);
Dictionary* getDictionaryData(const std::string& groupId, const std::string& itemId, int type);

// Switches. A server list reads "all", "close", or "1-5;7".
bool checkIsOpenByKey(const std::string& key);
bool isSwitchOn(const std::string& serverList);        // for the zone that the account plays in
bool isOnlineServerId(const std::string& serverList);  // for the player's home server; parted by ","
}
