#pragma once
// Lists of a fixed length to which many lords add: chats, boards, logs, fights, mailboxes, letters. Whoever fills one makes room himself.
#include "server/handlers.h"

namespace server {

// Of too many entries, oldest first, one goes. If a house (`houseOf`) has more than `share` of them, it is one of the house that has most:
// of the lord there who has most, if that alone is more than a share. Else friends may share the house with a guest's many games, so
// whoever has less than half of what its lords have on average is spared. If no house has so many, the first of all goes. An entry without
// an author is nobody's.
size_t whichMakesRoom(const std::vector<Id>& authors, size_t share);

// Answers what had to go. A share is one part of so many.
template <class Entry, class Author>
std::vector<Entry> keepLast(size_t most, std::vector<Entry>& oldestFirst, const Author& authorOf, size_t parts = 4) {
    std::vector<Entry> gone;
    while (oldestFirst.size() > most) {
        std::vector<Id> authors;
        for (const Entry& entry : oldestFirst) authors.push_back(std::invoke(authorOf, entry));
        const auto found = oldestFirst.begin() + whichMakesRoom(authors, most / parts);
        gone.push_back(std::move(*found));
        oldestFirst.erase(found);
    }
    return gone;
}

}  // namespace server
