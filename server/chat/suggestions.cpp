// Better translations that players propose, on a page of their own; and the assistant of the support, which this server hasn't got.
#include "Ext/serviceSettings.h"
#include "channels.h"
#include "server/mail/translation.h"
#include "server/net/pages.h"
#include "server/shares.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

struct BetterTranslation {
    std::string from, to, text, translation;
    int votes = 1;
    Id by;
    void fields(auto& field) {
        field("from", from);
        field("to", to);
        field("text", text);
        field("translation", translation);
        field("votes", votes);
        field("by", by);
    }
};
constexpr Kind<BetterTranslation> kSuggestions{"chat.suggestion"};

// Equal ones are votes for the first.
static Dictionary* keepSuggestion(Call& call) {
    constexpr size_t kLongest = 2000, kMostKept = 500;
    const BetterTranslation wish{call.params.getString("originalLang").substr(0, 10),
                                 call.params.getString("userLang").substr(0, 10),
                                 call.params.getString("msg").substr(0, kLongest),
                                 call.params.getString("translationMsg").substr(0, kLongest),
                                 1,
                                 call.player.uid};
    std::vector<Id> ids = idsOf(kSuggestions);
    const auto known = std::ranges::find_if(ids, [&](const Id& id) {
        const BetterTranslation& each = *read(kSuggestions, id);
        return each.text == wish.text && each.translation == wish.translation && each.to == wish.to;
    });
    if (known != ids.end()) ++edit(kSuggestions, *known).votes;
    else if (!wish.translation.empty()) edit(kSuggestions, ids.emplace_back(newId(kSuggestions))) = wish;
    std::ranges::sort(ids, {}, [](const Id& id) { return toInt(id); });
    for (const Id& id : keepLast(kMostKept, ids, [](const Id& each) { return read(kSuggestions, each)->by; })) erase(kSuggestions, id);
    return wireOf("url", service::page("translationHost", "webPort", "/translations", {}));
}

static Dictionary* translateLine(Call& call) {
    const std::string text = call.params.getString("msg").substr(0, 2000);
    if (text.empty()) return refusal("E100085");
    return wireOf({{"translateMsg", translated(text, call.params.getString("lang"))}, {"originalLang", languageOf(text)}});
}

static std::optional<std::string> showSuggestions(const PageQuery&) {
    std::string list;
    for (const Id& id : idsOf(kSuggestions)) {
        const BetterTranslation& each = *read(kSuggestions, id);
        list += fmt::format("<li>{} ({}): {} ({} votes)\n",
                            escapedForPage(each.text),
                            escapedForPage(each.to),
                            escapedForPage(each.translation),
                            each.votes);
    }
    return pageOf("Better translations", "<ul>\n" + list + "</ul>");
}

static Dictionary* refuseAssistant(Call&) { return refusal("115359"); }

constexpr HandlerRow suggestionHandlers[] = {
    {"alice.message", refuseAssistant},
    {"alice.message.complete", refuseAssistant},
    {"alice.message.restore.context", refuseAssistant},
    {"chat.translate.improve", keepSuggestion},
    {"translate", translateLine},
};

void addSuggestionRules(Rules& rules) {
    rules.add(suggestionHandlers);
    addPage({"/translations", showSuggestions});
}

}  // namespace server
