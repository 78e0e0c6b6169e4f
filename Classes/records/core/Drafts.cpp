/*
 * Keeps unfinished texts by place, for one player at a time, and drops them once the same words
 * are heard as sent.
 */
#include "Drafts.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "records/chat/notices.h"

static Drafts& drafts() {
    Drafts& own = GlobalData::state<Drafts>();
    if (own.writer != player().uid) own = {.writer = player().uid};
    return own;
}

std::string& draftOf(const std::string& place) { return drafts().texts[place]; }

void returnDraft(const std::string& place, const std::string& text, int sentAt) {
    draftOf(place) = drafts().returned = text;
    drafts().sentAt = sentAt;
}

void hearOwnWords(const std::string& words, int time) {
    // Only the text last given back counts, and only if heard no earlier than its sending time.
    if (words != drafts().returned || words.empty() || time < drafts().sentAt) return;
    drafts().returned.clear();
    std::erase_if(drafts().texts, [&](auto& draft) { return draft.second == words; });
    postNotification(notice::ownWordsHeard, String::create(words));
}
