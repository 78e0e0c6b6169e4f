// What happens in every frame asks for no memory, once its buffers have grown.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/ListOf.h"
#include "engine/base/utf8.h"
#include "engine/base/values.h"
#include "engine/host/files.h"
#include "engine/text/rich_label.h"
#include "tests/allocationCount.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// Runs the work once and returns how far the shared counter moved meanwhile. The std::function is
// built before the counter is read, so the lambda's own storage is not counted.
size_t allocationsOf(const std::function<void()>& work) {
    const size_t before = allocations;
    work();
    return allocations - before;
}

struct Mail {
    std::string sender, markup;
};

struct MailRow : TableViewCell {
    CCLabelVQ* sender = CCLabelVQ::create("", 20);
    CCRichLabelTTF* body = CCRichLabelTTF::create("", "Helvetica", 22, {400, 0});
    static MailRow* create() {
        auto* row = createNode<MailRow>();
        row->addChild(row->sender);
        row->addChild(row->body);
        // Set once per row and not in setData, which would otherwise make a new action whenever a
        // row takes another mail.
        row->body->setLinkTarget(0, CallFunc::create([] {}));
        return row;
    }
    void setData(const Mail& mail) {
        sender->setString(mail.sender);
        body->setString(mail.markup);
    }
};
}

TEST_CASE("rich rows scroll without asking for memory" * doctest::skip(!kCountsAllocations)) {
    FileUtils::getInstance().setRoots(BUILD_DIR "/data/", BUILD_DIR "/");
    Stage stage;
    std::vector<Mail> mails;
    // Four digits throughout, so the mails are equally long and later rows fit the buffers that
    // earlier ones grew.
    for (int i = 1000; i < 2000; ++i)
        mails.push_back(
            {fmt::format("Commander of outpost {}", i),
             fmt::format(
                 "[color=ff657c93]Scout {0}[/color] saw riders on the road at [u][link bg=40000000 bg_click=00000000]X:{0} Y:7[/link][/u]",
                 i)});
    Node* area = Node::create();
    area->setContentSize({640, 800});
    stage.scene->addChild(area);
    ListOf<MailRow> list;
    list.make(area, {640, 80});
    list.show(mails);
    // Proves that the counter works: if it missed allocations, the checks for 0 below would pass
    // for nothing.
    REQUIRE(allocationsOf([&] { toUtf32(mails[0].markup); }) == 1);  // what the game's library asks for is seen
    auto scroll = [&] {
        for (int frame = 0; frame < 400; ++frame) {
            list.table()->setContentOffset(list.table()->getContentOffset() + Vec2(0, 20));
            stage.run(Stage::kFrame);
        }
    };
    // This first pass grows the buffers. With the measured one it moves the list 2 x 400 x 20 =
    // 16000 points, or 200 rows of 80, so row 205 is then among the ten in view.
    scroll();
    CHECK(allocationsOf(scroll) == 0);
    CHECK(static_cast<MailRow*>(list.table()->cellAtIndex(205))->body->getString() == mails[205].markup);

    // Thrown by a finger.
    auto coast = [&] {
        stage.drag({300, 100}, {300, 700}, 0.1);
        const float from = list.table()->getContentOffset().y;
        const size_t count = allocationsOf([&] { stage.run(0.5); });
        // The list must have gone on by more than two rows after the finger let go, or a count of
        // 0 would say nothing.
        REQUIRE(list.table()->getContentOffset().y > from + 160);
        return count;
    };
    coast();
    CHECK(coast() == 0);
}

TEST_CASE("a speech is revealed without asking for memory" * doctest::skip(!kCountsAllocations)) {
    Stage stage;
    std::string speech;
    while (speech.size() < 200) speech += "The $Wall$ holds tonight. ";
    CCRichText* speaker = CCRichText::create();
    stage.scene->addChild(speaker);
    auto reveal = [&] {
        speaker->createWithHighlightWithInterval(speech, 0, speaker);
        // Starting the speech may allocate, so one frame passes before the count begins.
        stage.run(Stage::kFrame);
        return allocationsOf([&] { stage.run(4); });
    };
    speaker->setPosition(320, 400);
    reveal();
    CHECK(reveal() == 0);
}
