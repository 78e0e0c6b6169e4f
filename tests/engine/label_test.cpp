/*
 * Checks the game's labels, rich texts, moving texts and input fields by what a player would see
 * or type. A Stage supplies a scene, a clock that is moved by hand and a recorder of what was
 * drawn; textsOf and lettersDrawn turn that into something to compare. Typing goes through the
 * shared TextInput, by type and press, and reaches the field that was opened before, mostly by a
 * tap. Fonts, layout settings and the keyboard's height are shared by all cases, so the order of
 * steps matters where these are changed.
 */
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/CCEditText.h"
#include "Ext/GUI/CCFloatingText.h"
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/LabelType.h"
#include "Ext/GUI/RollingText.h"
#include "engine/layout/layout.h"
#include "engine/text/rich_label.h"
#include "tests/stage.h"
#include "tests/test.h"
#include <sstream>

namespace {
// The texts that a node and all below it show, one after another.
std::string textsOf(Node* node) {
    std::string text;
    // The brackets keep neighbouring labels apart and make an empty one visible, as in
    // "[one][][two]".
    if (auto* label = dynamic_cast<Label*>(node)) text += "[" + label->getString() + "]";
    for (auto& child : node->getChildren()) text += textsOf(child);
    return text;
}

// How many letters are drawn, blanks aside.
size_t lettersDrawn(Stage& stage) {
    // The recorder holds the commands of the last drawing, so the scene has to be drawn anew
    // before they are counted.
    stage.director->drawScene();
    size_t vertices = 0;
    for (auto& command : stage.recorder->last.commands)
        if (command.program.get() == programs::glyphs()) vertices += command.count;
    // A letter is a rectangle of four vertices, so 24 vertices are 6 letters.
    return vertices / 4;
}

// Sends single bytes, not characters. Text beyond ASCII would arrive in pieces, which one case
// below uses to send a broken character.
void type(const std::string& text) {
    for (char c : text) TextInput::getInstance().insertText({c});
}

// Keys of a desk, parted by blanks.
void press(const std::string& keys) {
    constexpr std::pair<const char*, CaretMove> moves[] = {
        {"left", CaretMove::left}, {"right", CaretMove::right}, {"home", CaretMove::toStart}, {"end", CaretMove::toEnd}};
    TextInput& input = TextInput::getInstance();
    std::istringstream words(keys);
    for (std::string key; words >> key;) {
        // A word that is neither a move nor one of the two deletions is inserted as text, so "home
        // x" goes to the start and types an x.
        const auto* move = std::ranges::find(moves, key, [](auto& each) { return std::string(each.first); });
        if (move != std::end(moves)) input.moveCaret(move->second);
        else if (key == "delete") input.deleteForward();
        else if (key == "back") input.deleteBackward();
        else input.insertText(key);
    }
}

// Integers are collected with their values, other objects and none at all are counted in plain.
struct Heard : Ref {  // notes what was posted
    std::vector<int> numbers;
    int plain = 0;
    explicit Heard(const std::string& name) {
        CCSafeNotificationCenter::getInstance()->add(
            this,
            [this](Ref* object) {
                if (auto* number = dynamic_cast<Integer*>(object)) numbers.push_back(number->getValue());
                else ++plain;
            },
            name);
    }
    // The observer's function refers to this object, so it has to be taken off before the object
    // is gone.
    ~Heard() override { CCSafeNotificationCenter::getInstance()->removeAllObserver(this); }
};
}

TEST_CASE("the game's label: its letters follow the language, its text is always sound") {
    struct Row {
        const char* language;
        bool bitmap;
    };
    for (const Row& row : {Row{"zh_CN", false}, Row{"fr", false}, Row{"de", true}, Row{"en", true}}) {
        // The switch holds for labels made afterwards. The last row leaves bitmap letters on, and
        // the checks of sizes below count on that.
        CCLabelVQ::enableBmFont(CCLabelVQ::canBeSupportedWithBmpFont(row.language));
        CHECK(CCLabelVQ::create("a")->isBitmap() == row.bitmap);
    }
    auto* label = CCLabelVQ::create("old", 20);
    for (Label* any : std::initializer_list<Label*>{
             label, CCLabelVQBMFont::create("old"), CCLabelVQTTF::create("old"), CCRichLabelTTF::create("old", "", 20)})
        for (const char* broken : {"\xC3\x28", "\xED\xA0\x80", "cut \xE5\xA4"}) {
            // A lead byte without its follower, half of a surrogate pair, and a character cut at
            // the end: the label must keep its old text instead of showing a part.
            any->setString(broken);
            CHECK(any->getString() == "old");
        }
    label->setString("%d/%s", true, 7, "9");
    CHECK(label->getString() == "7/9");
    std::string typed = "100%";
#pragma GCC diagnostic ignored "-Wformat-security"  // that it is safe is what is tested
    // With false the text is taken as it is. As a format, the lone % at its end would be an
    // unfinished conversion.
    label->setString(typed.c_str(), false);
    CHECK(label->getString() == "100%");

    // What it takes up on screen is size times scale, and a limit counts at the fonts' own size, 30.
    label->setString("a long name of a player");
    float width = label->getContentSize().width * label->getOriginScaleX();
    // At size 20 the label is 20/30 as wide as at the fonts' own size, so it counts as 1.5 times
    // its width here. A limit just above that leaves the scale at 1, while a limit of the plain
    // width squeezes it to 1 / 1.5, which is 2/3.
    label->setMaxScaleXByWidth(width * 1.5f + 1);
    CHECK(label->getScaleX() == 1);
    label->setMaxScaleXByWidth(width);
    CHECK(label->getScaleX() == doctest::Approx(2 / 3.f));
    label->setDimensions(Size(width / 2, 500));
    CHECK(label->getContentSize().height < 100);  // in bitmap fonts as high as its lines
    CHECK(label->getDimensions() == Size());

    label = CCLabelVQ::create("Rex", 20, {300, 0});  // a short text in a wide box isn't squeezed
    label->setMaxScaleXByWidth(300);
    CHECK(label->getScaleX() == 1);
}

TEST_CASE("layouts are made with the game's labels") {
    // A copy of the settings that all layouts share. It is put back at the end, or later cases
    // would get the game's labels as well.
    auto before = layoutSettings();
    useGameLabelsInLayouts();
    auto file = LayoutFile::parse(
        "0 node - 0 0 640 100 0 0\n1 label m_a 10 20 100 30 0 1 \"Two words\" font=20\n1 ttflabel m_b 0 0 0 0 0.5 0.5\n", "x", "en");
    Layout layout = Layout::build(file, "x");
    auto* label = dynamic_cast<CCLabelVQ*>(layout.find("m_a"));
    REQUIRE(label);
    CHECK(label->getString() == "Two words");
    // The size comes from the row of the layout and not from the text.
    CHECK(label->getContentSize() == Size(100, 30));
    CHECK(dynamic_cast<CCLabelVQTTF*>(layout.find("m_b")));
    layoutSettings() = before;
}

TEST_CASE("typing a text into a label cuts no character") {
    struct Row {
        const char* text;
        float progress;
        const char* shown;
    };
    // Until the end a "_" follows the letters, and at progress 1 it is gone. 0.6 of two letters
    // shows one; half of three wide characters shows two whole ones. Of a text that begins with a
    // broken byte nothing but the "_" appears.
    const Row rows[] = {{"ab", 0, "_"},
                        {"ab", 0.6f, "a_"},
                        {"ab", 1, "ab"},
                        {"大中小", 0.5f, "大中_"},
                        {"\x80"
                         "b",
                         0.9f,
                         "_"}};
    for (const Row& row : rows) {
        CCSafeObject<LabelType> action = LabelType::create(1, row.text);
        CCSafeObject<CCLabelVQ> label = CCLabelVQ::create("");
        action->startWithTarget(label);
        // Driven by hand: update takes the progress from 0 to 1, so no scene or clock is needed.
        action->update(row.progress);
        CHECK(label->getString() == row.shown);
    }
}

TEST_CASE("rich text wraps across its pieces") {
    CCRichText* text = CCRichText::create();
    text->ignoreContentAdaptWithSize(false);
    text->setContentSize({200, 100});
    auto add = [&](const std::string& words) { text->pushBackElement(CCRichElementText::create(0, {}, 255, words, "Helvetica", 20)); };
    add("Hold the gate ");
    add("until dawn");
    add(", then run for the harbour");
    text->formatText();
    // The line breaks inside the third piece, which therefore becomes two labels. The comma still
    // fits on the first line, and the blank at the break is dropped.
    CHECK(textsOf(text) == "[Hold the gate ][until dawn][,][then run for the harbour]");

    text->setContentSize({5, 100});  // narrower than any letter: still ends
    text->formatText();
    // There are three elements, so index 5 is ignored, and so is the null element below. Removing
    // index 0 leaves the last two.
    text->removeElement(5);
    text->removeElement(0);
    text->insertElement(nullptr, 0);
    // Without a width to keep to nothing wraps, so the third piece is whole again.
    text->ignoreContentAdaptWithSize(true);
    text->formatText();
    CHECK(textsOf(text) == "[until dawn][, then run for the harbour]");

    CHECK(textsOf([] {
              CCRichText* speech = CCRichText::createWithHighlight({"one\n\ntwo"});
              speech->formatText();
              return speech;
          }()) == "[one][][two]");  // an empty line keeps its room
}

TEST_CASE("a speech is revealed letter by letter; a tap completes it") {
    Stage stage;
    auto* host = Node::create();
    host->setPosition(320, 400);
    stage.scene->addChild(host);
    CCSafeObject<CCRichText> speech = CCRichText::create();
    host->addChild(speech);
    // Each step of 0.025 s, a quarter of the interval given here, is the turn of one character,
    // counting blanks and the $ marks.
    speech->createWithHighlightWithInterval("ab $大狗$ é.", 0.1f, host);
    std::vector<size_t> counts;
    for (int i = 0; i < 11; ++i) {
        stage.run(0.025);
        counts.push_back(lettersDrawn(stage));
    }
    // The first step shows nothing, then a and b appear; the blank and the $ hold the count at 2.
    // The two wide letters bring it to 4, the second $ and the blank hold it again, and é and the
    // dot end at 6.
    CHECK(counts == std::vector<size_t>{0, 1, 2, 2, 2, 3, 4, 4, 4, 5, 6});  // blanks and marks take their turn, too
    // The speech has already run to its end, so there is nothing left to complete. True is for a
    // tap that really cut it short, as the first of the two calls below does.
    CHECK_FALSE(speech->onAnimationFinishedAhead());
    CHECK(textsOf(host) == "[ab ][大狗][ é.]");

    host->removeChild(speech);
    host->addChild(speech);  // from the beginning
    stage.run(0.05);
    CHECK(lettersDrawn(stage) == 1);
    CHECK(speech->onAnimationFinishedAhead());
    CHECK_FALSE(speech->onAnimationFinishedAhead());
    // The completed text is looked at after one more step, in which the normal pace would have
    // added a single letter.
    stage.run(0.025);
    CHECK(lettersDrawn(stage) == 6);
}

TEST_CASE("floating texts move, fade and are gone") {
    struct Row {
        FloatingTypeEnum type;
        float rise, gone;
    };
    for (const Row& row :
         {Row{kFloatPlain, 30, 1.3f}, Row{kFloatGrowing, 30, 1.3f}, Row{kFloatBordered, 30, 0.6f}, Row{kFloatSinking, -30, 0.6f}}) {
        Stage stage;
        auto* text = CCFloatingText::create("+5", 32);
        text->setFloatingType(row.type);
        text->setPosition(100, 100);
        stage.scene->addChild(text);
        text->startAnimation();
        stage.run(row.gone - 0.05);
        // Has to stop the case if the text is gone: the pointer isn't owned here, and the next
        // line reads through it.
        REQUIRE(stage.scene->getChildrenCount() == 1);
        // Shortly before its end the text has gone nearly the whole way, so about a tenth of
        // tolerance is allowed.
        CHECK(text->getPositionY() - 100 == doctest::Approx(row.rise).epsilon(0.1));
        stage.run(0.1);
        CHECK(stage.scene->getChildrenCount() == 0);
    }
}

TEST_CASE("a ticker rolls what doesn't fit, and rests at its edge") {
    Stage stage;
    // Clears the stage first, so that a single ticker runs at a time, and returns the ticker's
    // first child, whose children are the texts.
    auto roll = [&](std::initializer_list<Ref*> texts, bool rests) {
        stage.scene->removeAllChildren();
        auto* ticker = RollingText::create(Array::create(texts), 300, {}, 20, rests);
        stage.scene->addChild(ticker);
        return ticker->getChildren()[0].get();  // the strip
    };
    // Both texts fit into the width of 300 together, so nothing may move.
    Node* strip = roll({String::create("short"), String::create("text")}, false);
    float x = strip->getChildren()[1]->getPositionX();
    stage.run(3);
    CHECK(strip->getChildren()[1]->getPositionX() == x);

    // Held here because it goes into several tickers, with the stage running in between.
    const CCSafeObject<String> longText = String::create("The convoy reaches the northern gate in an hour");
    strip = roll({longText, longText, String::create("the last")}, true);
    // The rest lasts 5 s, so after 4.9 s the text is still at the edge. 2 s later it has been
    // rolling for about 1.9 s.
    stage.run(4.9);
    CHECK(strip->getChildren()[0]->getPositionX() == 0);
    stage.run(2);
    CHECK(strip->getChildren()[0]->getPositionX() < -100);
    stage.run(200);  // for ever, with a few nodes
    CHECK(strip->getChildrenCount() <= 4);
    CHECK(strip->getChildrenCount() >= 1);
    CHECK(roll({}, true)->getChildrenCount() == 0);

    // The second text stands at no whole point, and still rests once: for 5 s.
    strip = roll({longText, longText}, true);
    // Held so that its parent can still be asked for after the strip has dropped it, which is what
    // ends the loop.
    const CCSafeObject<Node> second = strip->getChildren()[1];
    // Guards the case itself: at a whole position it would no longer test that an edge between two
    // points is noticed.
    REQUIRE(second->getPositionX() != std::round(second->getPositionX()));
    int resting = 0;
    while (second->getParent()) {
        stage.run(0.02, 0.02);
        // Counts the steps spent within 2 points of the edge. 5 s in steps of 0.02 s are 250;
        // resting twice would give about 500, and rolling past without a rest just a few.
        resting += std::abs(second->getPositionX()) < 2;
    }
    CHECK(resting == doctest::Approx(250).epsilon(0.02));
}

TEST_CASE("the message field wraps, grows and keeps its limits") {
    Stage stage;
    auto* field = InputFieldMultiLine::create({300, 60}, "none.png", 20);
    // A text may be set before the numbers of lines are known, and must show all the same.
    field->setText("before it knows its lines");
    CHECK(textsOf(field) == "[before it knows its lines]");
    field->setText("");
    field->setShowLineNum(4);
    field->setLineNumber(2);
    stage.scene->addChild(field);
    CCSafeObject<Heard> growth = CCSafeObject<Heard>::adopt(new Heard("msg_input_add_line"));
    stage.tap({50, 30});
    REQUIRE(field->getIsEditing());
    type("The gate is down\nand they are many\nsend help\nfrom the north\nor the east");
    // The field starts with 60 points for two lines, so a line is 30 high. The third and the
    // fourth line add 30 each, up to 120; the fifth makes the text scroll instead.
    CHECK(growth->numbers == std::vector<int>{30, 30});
    CHECK(field->getContentSize().height == 120);
    CHECK(textsOf(field) == "[and they are many\nsend help\nfrom the north\nor the east]");  // the latest lines
    type("\n\n");
    CHECK(field->getText().ends_with("east\n"));  // no two line breaks in a row
    // More than the 72 characters that are left, so the last deletions meet an empty field and
    // must do nothing. On the way the field shrinks by the same two steps.
    for (int i = 0; i < 100; ++i) TextInput::getInstance().deleteBackward();
    CHECK(field->getText().empty());
    CHECK(growth->numbers == std::vector<int>{30, 30, -30, -30});

    struct Row {
        int most;
        bool bytes, single;
        const char* text;
        const char* kept;
    };
    // The limit of 15 counts characters at first, and bytes in the second row, where five
    // characters of three bytes fit. 0 means no limit. A single line loses its breaks, and a run
    // of breaks of either kind becomes one.
    for (const Row& row : {Row{15, false, false, "大大大大大大大大大大大大大大大大", "大大大大大大大大大大大大大大大"},
                           Row{15, true, false, "大大大大大大", "大大大大大"},
                           Row{0, true, false, "any length", "any length"},
                           Row{0, false, true, "one\nline", "oneline"},
                           Row{0, false, false, "a\r\n\nb", "a\nb"}}) {
        field->setMaxChars(row.most);
        field->setcalCharLen(row.bytes);
        field->setOnlySingleLine(row.single);
        field->setText(row.text);
        CHECK(field->getText() == row.kept);
    }
    // Neither a broken text that is set nor a lone byte that is typed may change what the last row
    // left.
    field->setText("\xC3\x28");
    type("\xC3");
    CHECK(field->getText() == "a\nb");
    field->onTextFieldDeleteBackward(nullptr, "", 100);  // more than there is
    CHECK(field->getText().empty());
    // Home goes to the start of the whole text and not of the line, as the first row shows. The
    // moves go by characters, so one step left of a wide one passes all its three bytes.
    for (auto [text, keys, expected] : {std::tuple{"one\ntwo", "home x", "xone\ntwo"},
                                        {"大大", "left x right y", "大x大y"},
                                        {"abc", "left left delete x", "axc"},
                                        {"abc", "home end back x", "abx"}}) {
        CAPTURE(keys);
        field->setText(text);
        press(keys);
        CHECK(field->getText() == expected);
    }
    field->setDefaultText("Base");
    stage.tap({50, 30});
    CHECK(field->getText() == "Base");
}

TEST_CASE("of a field as high as the screen the keyboard leaves the line that is typed") {
    Stage stage;
    auto* level = Node::create();
    stage.scene->addChild(level);
    auto* field = InputFieldMultiLine::create({600, 800}, "none.png", 20);
    field->setLineNumber(20);
    field->setPositionY(20);
    level->addChild(field);
    TextInput::getInstance().setKeyboardHeight(300);
    field->openIME();
    CHECK(level->getPositionY() == 0);
    // With 20 lines in 800 points a line is 40 high. After 15 breaks the sixteenth line ends at
    // 820 - 640 = 180, hidden by a keyboard of 300, so the level has to rise by some 120.
    for (int i = 0; i < 15; ++i) type("a\n");
    CHECK(level->getPositionY() > 100);
    // The caret is back on the top line, which the keyboard doesn't reach, so the level returns to
    // its place.
    press("home");
    CHECK(level->getPositionY() == 0);
    // The input is shared by all cases; an open field or a leftover keyboard height would shift
    // those that follow.
    TextInput::getInstance().close();
    TextInput::getInstance().setKeyboardHeight(0);
}

TEST_CASE("the tap-to-type field") {
    Stage stage;
    auto* field = CCEditText::create({300, 40}, "none.png", false, true);
    field->setPosition(20, 400);
    stage.scene->addChild(field);
    field->setMaxLength(5);
    stage.tap({50, 400});
    type("abcdefg");
    CHECK(std::string(field->getString()) == "abcde");
    TextInput::getInstance().deleteBackward();
    CHECK(field->getText() == "abcd");
    press("left left delete");
    CHECK(field->getText() == "abd");
    // The | is the caret, drawn while the field is open. It isn't part of the text that getText
    // returns.
    CHECK(textsOf(field) == "[ab|d]");
    press("x end");
    // An open field adds its bar to the scene as a second child. The line break below closes the
    // field and takes the bar away, without entering the text.
    CHECK(stage.scene->getChildrenCount() == 2);  // with the bar
    type("\n");
    CHECK(stage.scene->getChildrenCount() == 1);
    CHECK(std::string(field->getString()) == "abxd");

    stage.tap({50, 400});
    EventDispatcher::getInstance().dispatchKey(KeyCode::back, false);  // closes the keyboard, not the window
    CHECK(TextInput::getInstance().getTarget() == nullptr);
    field->setText("大大大大大大大");
    // The limit of 5 counts characters, so fifteen bytes are kept here.
    CHECK(std::string(field->getString()) == "大大大大大");
    field->setText("\xC3\x28");
    CHECK(field->getText() == "大大大大大");
    field->onTextFieldDeleteBackward(nullptr, "", 100);  // more than there is
    CHECK(field->getText().empty());
}

TEST_CASE("the tap-to-type field keeps the whole text, and shows what it has room for") {
    Stage stage;
    std::string many;
    while (many.size() < 3000) many += "大";
    struct Row {
        bool multiLine;
        int flag;
        std::string text, shown;
    };
    // 2046 bytes are 682 whole characters of three bytes. The password shows a star for each
    // character, three for these six bytes. The sensitive field shows the first 25 characters and
    // then the last one.
    const Row rows[] = {
        {true, CCEditText::capitalSentences, many, many.substr(0, 2046)},  // no character is cut
        {false, CCEditText::capitalSentences, "Hello", "Hello"},
        {false, CCEditText::password, "sé大", "***"},
        {false, CCEditText::sensitive, many + "小", many.substr(0, 3 * 25) + "小"},
    };
    for (const Row& row : rows) {
        auto* field = CCEditText::create({600, 500}, "none.png", row.multiLine, false);
        field->setInputFlag(row.flag);
        field->setText(row.text.c_str());
        // Shortening and stars concern the label alone; the text itself comes back complete.
        CHECK(field->getText() == row.text);
        CHECK(textsOf(field) == "[" + row.shown + "]");
    }
}
