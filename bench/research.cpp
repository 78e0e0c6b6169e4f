// How long the largest tree takes to open, and what an open page of fields makes while nothing changes.
#include "view/research/research.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/research/ScienceView.h"

// Opens the same tree twice, to show a first opening apart from a repeated one, then leaves
// another page open and compares its nodes before and after five seconds.
TEST_CASE("research") {
    Game game({.level = 25});
    for (const char* time : {"first", "again"}) {
        const auto open = [] {
            openPanel(ScienceView::create(ScienceController::instituteId(), 249901, ScienceView::kAtTop, -1, -1, true));
        };
        fmt::print("the largest tree opens ({}): {:.2f} frames (aim: 2)\n", time, framesOf(open));
        game.play("wait 1; key back; wait 1");
    }
    openResearch(ScienceController::instituteId());
    game.wait(1);
    Node* page = game.find("ScienceListViewEx");
    // Takes itself as an argument because a lambda can't call itself by name. Parents are listed
    // before their children.
    const auto nodesOf = [](auto& self, Node* node, std::vector<CCSafeObject<Node>>& all) -> void {
        all.emplace_back(node);
        for (Node* child : node->getChildren()) self(self, child, all);
    };
    // The handles keep the old nodes alive, so a new node can't get the address of a freed one and
    // pass for it.
    std::vector<CCSafeObject<Node>> before, after;
    nodesOf(nodesOf, page, before);
    game.wait(5);
    nodesOf(nodesOf, page, after);
    fmt::print("the open page after 5 s: {}\n", before == after ? "the same nodes" : "other nodes");
}
