#include "engine/base/convert.h"
#include "queues.h"
#include "server/stock.h"

namespace server {

void addQueueRequests(Rules& rules);

static void startQueues(Player& player, double) {
    int qid = 0;
    for (auto& [id, entry] : *configGroup("queue")) {
        const auto* row = static_cast<Dictionary*>(entry);
        const std::string kinds = row->getString("kinds");
        ++qid;
        for (std::string_view kind : splitText(kinds, " ")) {
            if (kind.empty()) continue;
            Dictionary* queue = Dictionary::create();
            queue->set("uuid", fmt::format("queue{}-{}", kind, qid));
            queue->set("qid", qid);
            queue->set("type", toInt(kind));
            // 0 never ends, and 1000 did so long ago.
            queue->set("endTime", row->getInt("rented") ? 1000 : 0);
            player.list("queue").addObject(queue);
        }
    }
}

static void fillQueueInit(Player& player, double, Dictionary& init) {
    Array* all = Array::create();
    for (const Dictionary* queue : rows(player.list("queue"))) all->addObject(queueInfo(player, *queue));
    init.setObject(all, "queue");
}

void addQueueRules(Rules& rules) {
    addQueueRequests(rules);
    rules.add(StartRow{startQueues});
    rules.add(InitRow{fillQueueInit});
}

}  // namespace server
