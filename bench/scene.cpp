// What a frame may spend on actions, timers, touches, lists, values and notifications, each as a share of its budget: above 1 is too slow.
#include "Ext/CCSafeNotificationCenter.h"
#include "engine/scene/action_manager.h"
#include "engine/scene/sprite.h"
#include "engine/ui/table_view.h"
#include "measure.h"
#include "tests/stage.h"
#include <fmt/format.h>

// Puts thousands of nodes, actions, timers, listeners and observers to work and prints the time of
// each load beside its budget. main runs five functions in turn; each builds its load first and
// hands only the repeated work to row, so setting up is not timed. Callbacks and lookups write to
// this shared variable, which is volatile so that the optimizer can't drop them.
static volatile size_t sink;

// The median of 41 rounds over the budget: 1.5 ms of 3 prints 0.50. The pool is drained between
// rounds, untimed, so the work may not rely on objects that only the pool holds.
static void row(const char* what, double budget, const std::function<void()>& work) {
    const double each = timeRounds(41, work, [] { AutoreleasePool::current().drain(); }).median * 1000;
    fmt::print("{:<56}{:8.3f} ms {:6.2f} of {} ms\n", what, each, each / budget, budget);
}

// The parent owns the nodes; the returned pointers are good only while it lives and keeps them.
static std::vector<Node*> addNodes(Node* parent, int count) {
    std::vector<Node*> nodes;
    for (int i = 0; i < count; ++i) parent->addChild(nodes.emplace_back(Node::create()));
    return nodes;
}

static void tree() {
    Stage stage;
    std::vector<Sprite*> sprites;
    for (int sheet = 0; sheet < 4; ++sheet) {
        Texture* texture =
            Texture::create(std::make_shared<Pixels>(Pixels{32, 32, Pixels::rgba, decltype(Pixels::bytes)(32 * 32 * 4, 255)}));
        // 1,250 holders with a sprite each, for 4 sheets, make the 10,000 nodes. Each sheet has a
        // texture of its own, and its sprites stand together in the tree.
        for (Node* holder : addNodes(stage.scene, 1250)) holder->addChild(sprites.emplace_back(Sprite::createWithTexture(texture)));
    }
    int frame = 0;
    row("10,000 nodes, 5,000 of them moving sprites of 4 sheets", 3, [&] {
        ++frame;
        // Spreads the sprites and shifts each by one in x per round, so none keeps its place.
        // Sprite 20 in frame 1 stands at 741 % 640 = 101 and 2020 % 852 = 316.
        for (size_t i = 0; i < sprites.size(); ++i) sprites[i]->setPosition(float((i * 37 + frame) % 640), float(i * 101 % 852));
        stage.director->drawScene();
    });
    row("    at rest", 0.5, [&] { stage.director->drawScene(); });
    fmt::print("    {} draw calls\n", stage.director->getRenderer().drawCalls());
}

static void actionsAndTimers() {
    Stage stage;
    const std::vector<Node*> nodes = addNodes(stage.scene, 10000);
    // A move lasts 1,000 seconds and 41 updates of 0.025 s pass about one, so none ends during the
    // measurement.
    for (Node* node : nodes) node->runAction(MoveBy::create(1000, Vec2(100, 100)));
    row("10,000 running moves", 2, [] { ActionManager::getInstance().update(0.025f); });
    // Intervals run from 0 to 0.9 s, 500 timers each, so an update fires some of them and only
    // advances the others.
    for (int i = 0; i < 5000; ++i) nodes[i]->schedule([](float) { sink = 1; }, "tick", float(i % 10) * 0.1f);
    row("5,000 timers", 0.5, [] { Scheduler::getInstance().update(0.025f); });
}

static void touches() {
    Stage stage;
    for (Node* node : addNodes(stage.scene, 1000)) {
        TouchListener* listener = TouchListener::create();
        // Declining the touch lets it go on to the next listener, so all of them are asked.
        listener->onTouchBegan = [](Touch*, Event*) { return false; };
        EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(listener, node);
    }
    row("a touch, down and up, past 1,000 listeners", 0.3, [&] {
        stage.finger(TouchPhase::began, {100, 100});
        stage.finger(TouchPhase::ended, {100, 100});
    });
}

static void list() {
    struct : TableViewDataSource {
        int numberOfCellsInTableView(TableView*) override { return 5000; }
        Size cellSizeForTable(TableView*) override { return {640, 80}; }
        TableViewCell* tableCellAtIndex(TableView* table, int) override {
            TableViewCell* cell = table->dequeueCell();
            return cell ? cell : TableViewCell::create();
        }
    } rows;
    // Comes after rows and is thus destroyed first, since its table points at rows.
    Stage stage;
    TableView* table = TableView::create(&rows, {640, 800});
    stage.scene->addChild(table);
    row("a list of 5,000 rows reloaded", 1, [&] { table->reloadData(); });
}

static void values() {
    Dictionary dictionary;
    std::vector<std::string> keys;
    for (int i = 0; i < 1000; ++i) dictionary.set(keys.emplace_back("field" + std::to_string(i)), i);
    row("a million lookups in a dictionary", 100, [&] {
        // 7 and 1,000 share no factor, so the stride visits all keys before it repeats.
        for (size_t i = 0; i < 1000000; ++i) sink = dictionary.has(keys[i * 7 % keys.size()]);
    });
    const std::vector<Node*> observers = addNodes(Node::create(), 50);
    // The parent was made without a name or an owner; without this handle the first drain would
    // release it along with the observers.
    const CCSafeObject<Node> kept = observers[0]->getParent();
    for (Node* observer : observers)
        CCSafeNotificationCenter::getInstance()->add(observer, [](Ref*) { sink = 1; }, "city_resources_update");
    row("1,000 posts to 50 observers", 25, [] {
        // A round makes 50,000 calls.
        for (int i = 0; i < 1000; ++i) postNotification("city_resources_update");
    });
}

int main() {
    for (auto bench : {tree, actionsAndTimers, touches, list, values}) bench();
}
