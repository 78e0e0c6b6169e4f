#include "OutsideFriends.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "records/account/accountKinds.h"
#include "records/fillRecord.h"

// Entries without an id are of no use.
template <class Row> static std::vector<Row> readList(Ref* posted, const char* key, Row (*ofJson)(const Value&),
                                                      Row (*ofPost)(const Dictionary&)) {
    std::vector<Row> rows;
    if (dynamic_cast<Array*>(posted)) eachDictionary(posted, [&](const Dictionary& entry) { rows.push_back(ofPost(entry)); });
    else if (const std::string text = settings().getStringForKey(key); !text.empty()) {
        const Value list = Value::parse(text);
        for (size_t i = 0; list.kind() == Value::Kind::list && i < list.size(); ++i) rows.push_back(ofJson(list[i]));
    }
    std::erase_if(rows, [](const Row& row) { return row.id.empty(); });
    return rows;
}

std::vector<OutsideFriend> playingFriends(Ref* posted) {
    return readList<OutsideFriend>(
        posted,
        "installFriendsInfo",
        [](const Value& entry) {
            const std::string id = entry["id"].asString();
            return OutsideFriend{id, entry["name"].asString(), outsidePicture(id)};
        },
        [](const Dictionary& entry) {
            return OutsideFriend{entry.getString("id"), entry.getString("name"), outsidePicture(entry.getString("id"))};
        });
}

std::vector<OutsideFriend> invitableFriends(Ref* posted) {
    return readList<OutsideFriend>(
        posted,
        "inviteFriends",
        [](const Value& entry) {
            return OutsideFriend{entry["id"].asString(), entry["name"].asString(), entry["picture"]["data"]["url"].asString()};
        },
        [](const Dictionary& entry) { return OutsideFriend{entry.getString("id"), entry.getString("name"), entry.getString("picture")}; });
}

std::vector<FriendRequest> receivedRequests(Ref* posted) {
    return readList<FriendRequest>(
        posted,
        "appRequestFriends",
        [](const Value& entry) {
            return FriendRequest{
                entry["id"].asString(), entry["from"]["id"].asString(), entry["from"]["name"].asString(), entry["created_time"].asString()};
        },
        [](const Dictionary& entry) {
            return FriendRequest{
                entry.getString("id"), entry.getString("fromId"), entry.getString("fromName"), entry.getString("created_time")};
        });
}

std::string outsidePicture(const std::string& id) {
    return id.empty() ? "" : service::pageAt("graphBase", "/" + percentEncoded(id) + "/picture", {{"type", "square"}});
}

std::string linkedOutsideId() { return linkedId(accountKind("fb")); }
std::string linkedOutsideName() { return linkedName(accountKind("fb")); }

std::string joined(const std::vector<std::string>& parts, const char* between) {
    std::string text;
    for (const std::string& part : parts) text += (&part == &parts.front() ? "" : between) + part;
    return text;
}
