#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "engine/base/values.h"
#include "engine/host/files.h"
#include "engine/scene/clip.h"
#include "engine/text/glyph_atlas.h"
#include "engine/text/rich_label.h"
#include "engine/text/system_font.h"
#include "engine/text/text_run.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include <random>

namespace {
// A font file whose letters are all 10 wide at size 30, lines 36 high; "fi" is set 4 closer.
std::string plainFont(const std::string& name) {
    const std::string folder = BUILD_DIR "/text_test/", file = fmt::format("{}{}", folder, name);
    std::string text =
        "info face=\"Plain Letters\" size=30 padding=3,3,3,3\ncommon lineHeight=36 base=28\npage id=0 file=\"plain letters.png\"\n";
    for (char32_t c : U" abcdefghijklmnopqrstuvwxyz.,-0123456789?大中小，。（）")
        if (c) text += fmt::format("char id={} x=0 y=0 width=8 height=8 xoffset=1 yoffset=2 xadvance=10 page=0\n", uint32_t(c));
    FileUtils::makeFolder(folder);
    FileUtils::write(file, text + "kerning first=102 second=105 amount=-4\n");
    std::vector<uint8_t> png;
    encodePng({8, 8, Pixels::rgba, decltype(Pixels::bytes)(256, 255)}, png);
    FileUtils::write(folder + "plain letters.png", png.data(), png.size());
    return file;
}
}

TEST_CASE("lines break where readers expect it") {
    TextFont font{BitmapFont::load(plainFont("plain.fnt")), 30};
    TextRun run;  // one for all rows: nothing of a text stays for the next
    struct Row {
        const char* text;
        float width;
        const char* lines;
    };
    const Row rows[] = {
        {"aaa bb cc", 60, "aaa bb|cc"},  // the blank at the break is neither counted nor shown
        {"aaa bb cc", 0, "aaa bb cc"},   // free
        {"aaa\n\nbb\n", 100, "aaa||bb|"},
        {"abcdefgh ij", 30, "abc|def|gh|ij"},  // longer than a line: cut
        {"abc", 5, "a|b|c"},                   // narrower than a letter: one each, no endless loop
        {"大中小大中", 30, "大中小|大中"},
        {"大中小。大", 30, "大中|小。大"},  // a closing mark never begins a line,
        {"大中（小）", 30, "大中|（小）"},  // an opening one never ends it
        {"ab大中 cd", 40, "ab大中|cd"},
        {"fifififi", 64, "fifififi"},  // kerning counts
    };
    for (const Row& row : rows) {
        INFO(row.text);
        std::u32string text = toUtf32(row.text);
        std::string lines;
        for (auto& line : run.lay(text, font, row.width).lines)
            lines += toUtf8(std::u32string_view(text).substr(line.first, line.end - line.first)) + "|";
        CHECK(lines == std::string(row.lines) + "|");
    }
}

TEST_CASE("a box wraps, then shrinks to its least size; without a height it grows") {
    auto* label = Label::createWithBMFont(plainFont("plain.fnt"), "aaa bbb ccc", 30);
    CHECK(label->getContentSize() == Size(110, 36));
    label->setDimensions(70, 0);
    CHECK(label->getContentSize() == Size(70, 72));
    label->setDimensions(70, 60);
    CHECK(label->getShownScale() == 1);  // spills over as long as nobody allows it to shrink
    label->setShrink(0.7f);
    CHECK(label->getShownScale() == doctest::Approx(0.91).epsilon(0.03));
    CHECK(label->getContentSize() == Size(70, 60));
    label->setString("aaaaaaaaaaa");  // shrinks before a word is cut, but not below the least
    CHECK(label->getShownScale() == doctest::Approx(0.7));
    CHECK(label->getLineCount() == 2);
    label->setDimensions(70, 0);  // with room below it breaks in its own size
    CHECK(label->getShownScale() == 1);
    CHECK(label->getContentSize() == Size(70, 72));

    label->setDimensions(0, 0);
    label->setShrinkWidth(88);
    CHECK(label->getContentSize().width <= 88);
    CHECK(label->getLineCount() == 1);
}

TEST_CASE("of a text without end, only what somebody may read is laid out") {
    const std::string endless(1 << 20, '[');
    for (Label* label : {Label::createWithSystemFont(endless, "", 20), static_cast<Label*>(CCRichLabelTTF::create(endless, "", 20))})
        CHECK(label->getLetterCount() == 50'000);
}

TEST_CASE("letters stand where alignment puts them") {
    auto* label = Label::createWithBMFont(plainFont("plain.fnt"), "aaaa bb", 30);
    label->setDimensions(50, 100);
    struct Row {
        TextHAlignment horizontal;
        TextVAlignment vertical;
        Vec2 place;
    };  // of the first "b"
    for (const Row& row : {Row{TextHAlignment::left, TextVAlignment::top, {0, 28}},
                           Row{TextHAlignment::center, TextVAlignment::center, {15, 14}},
                           Row{TextHAlignment::right, TextVAlignment::bottom, {30, 0}}}) {
        label->setAlignment(row.horizontal, row.vertical);
        CHECK(label->positionOfLetter(5) == row.place);
    }
}

TEST_CASE("many labels of one font are one draw call, borders behind letters") {
    Stage stage;
    std::string font = plainFont("plain.fnt");
    for (int i = 0; i < 50; ++i) {
        auto* label = Label::createWithBMFont(font, "abc " + std::to_string(i), 20);
        label->setPosition(100, float(i * 16));
        stage.scene->addChild(label);
    }
    stage.director->mainLoop(0.025);
    CHECK(stage.recorder->drawCalls() == 1);

    // A letter that the bitmap font lacks: the whole text comes from the system's font, with a border like the painted one.
    stage.scene->removeAllChildren();
    for (const char* text : {"abc Ж", "abc \xff\xc3"}) {
        auto* label = Label::createWithBMFont(font, text, 20);
        label->setPosition(100, 100);
        stage.scene->addChild(label);
    }
    stage.director->mainLoop(0.025);
    REQUIRE(stage.recorder->drawCalls() == 1);
    const DrawList& list = stage.recorder->last;
    const DrawCommand& command = list.commands.back();
    CHECK(command.program.get() == programs::glyphs());
    CHECK(command.count == 4 * 2 * (4 + 5));  // blanks draw nothing
    CHECK(list.vertices[command.first].color == packColor({0x14, 0x18, 0x1b}, 255));
    CHECK(list.vertices[command.first + 4 * 4].color == 0xFFFFFFFF);
}

TEST_CASE("the system's font has letters for all whom the game knows") {
    const auto shapeOf = [](char32_t code) {
        const GlyphPicture picture = systemFont::picture(code, true, 40, 0);
        return std::tuple(picture.width, picture.height, picture.left, picture.top);
    };
    const auto emptyBox = shapeOf(0xE123);
    for (char32_t code : U"aЖ大한ไﻌعש😀👍") {
        INFO(uint32_t(code));
        if (code) CHECK(shapeOf(code) != emptyBox);
    }
}

TEST_CASE("a letter's border is no wider than its strokes, so that a layout can't keep the game painting") {
    const GlyphPicture plain = systemFont::picture('M', true, 300, 0), bordered = systemFont::picture('M', true, 300, 300);
    CHECK(bordered.width > plain.width);
    CHECK(bordered.width < plain.width + 150);
}

TEST_CASE("letters without end are neither all painted nor painted anew each frame") {
    const auto paintAll = [] {
        int painted = 0;
        for (char32_t code = 0x4E00; code < 0x5200; ++code) painted += systemFont::picture(code, true, 400, 0).page != nullptr;
        return painted;
    };
    Stage stage;
    const int painted = paintAll();
    CHECK(painted > 100);
    CHECK(painted < 1000);
    const unsigned first = systemFont::generation();
    CHECK(paintAll() > 100);
    CHECK(systemFont::generation() == first);
    gameClock::step(3);
    CHECK(systemFont::generation() != first);
}

TEST_CASE("what is written from right to left is read so, with its numbers") {
    const std::pair<const char*, const char*> rows[] = {
        {"Ann: שלום, Ben", "Ann: םולש, Ben"},
        {"בשעה 18 בשער 7!", "7 רעשב 18 העשב!"},
        {"בוא (512:384) מהר", "רהמ (512:384) אוב"},
        {"בוא (512:384)", "(512:384) אוב"},
    };
    for (auto& [text, seen] : rows) {
        auto letters = TextRun().lay(toUtf32(text), {}, 0).letters;
        std::ranges::stable_sort(letters, {}, &TextRun::Letter::x);
        std::u32string order;
        for (const TextRun::Letter& letter : letters) order += letter.code;
        CHECK(toUtf8(order) == seen);
    }
}

TEST_CASE("letters keep their pictures when their page grows") {
    GlyphAtlas atlas;
    std::vector<GlyphPicture> pictures;
    std::vector<uint8_t> rows(64 * 64);
    for (int i = 0; i < 3000; ++i) {
        std::fill(rows.begin(), rows.end(), uint8_t(1 + i % 255));
        pictures.push_back(atlas.add(10 + i % 37, 12 + i % 41, rows.data(), 64));
    }
    CHECK(atlas.pageCount() == 1);
    const Pixels& page = *pictures[0].page->texture->pixels;
    int wrong = 0;
    for (int i = 0; i < 3000; ++i)
        for (int y = 0; y < pictures[i].height; ++y)
            for (int x = 0; x < pictures[i].width; ++x)
                wrong += page.bytes[size_t(pictures[i].y + y) * page.width + pictures[i].x + x] != 1 + i % 255;
    CHECK(wrong == 0);
}

TEST_CASE("damaged fonts are refused or read as far as they make sense") {
    std::string good = FileUtils::getInstance().getString(plainFont("plain.fnt"));
    std::mt19937 random(7);
    for (int i = 0; i < 10000; ++i) {
        std::string text = good.substr(0, random() % good.size());
        for (int n = 0; n < 12 && !text.empty(); ++n) text[random() % text.size()] = "0123456789-= \"\n\xff"[random() % 16];
        BitmapFont font;
        if (!font.read(text, "x.fnt")) continue;
        Size size = TextRun().lay(U"abc fi 大小", {&font, 20}, 50).size;
        CHECK(size.width < 100000);
        CHECK(size.height > 0);
    }
}

TEST_CASE("for a font that can't be used the system's stands in, with one log line") {
    const std::string good = FileUtils::getInstance().getString(plainFont("plain.fnt")), folder = BUILD_DIR "/text_test/";
    FileUtils::write(folder + "cut.fnt", good.substr(0, 60));
    FileUtils::write(folder + "nonsense.fnt", "\x89 char id=\n\n common");
    FileUtils::write(folder + "blind.fnt", replaceAll(good, "plain letters.png", "gone.png"));
    Logged log;
    for (const char* name : {"missing.fnt", "cut.fnt", "nonsense.fnt", "blind.fnt"}) {
        INFO(name);
        for (int i = 0; i < 2; ++i) CHECK(Label::createWithBMFont(folder + name, "abc", 20)->getContentSize().width > 25);
        CHECK(log.take().size() == 1);
    }
}

TEST_CASE("marked-up text: what is markup, what is text, and who hears a tap on a link") {
    struct Row {
        const char* markup;
        const char* shown;
        int links;
    };
    const Row rows[] = {
        {"[color=ff657c93]a[/color]b", "ab", 0},
        {"[u][link bg=00000000 bg_click=00000000]a[/link][/u] [link]b", "a b", 2},
        {"[color=red]a[/b] [x [", "[color=red]a[/b] [x [", 0},  // unknown markup shows as text
        {"[link bg=zz]a", "[link bg=zz]a", 0},
        {"[/link]a", "a", 0},
        {" [u][color=FF0b89ff][link bg=00000000 bg_click=00000000]a[/link][/color][/u]", " a", 1},
        {"[color=ff0b89f]a[color=+f0b89ff]", "[color=ff0b89f]a[color=+f0b89ff]", 0},
    };
    for (const Row& row : rows) {
        INFO(row.markup);
        auto* label = CCRichLabelTTF::create(row.markup, "Helvetica", 20);
        CHECK(label->getLetterCount() == toUtf32(row.shown).size());
        CHECK(label->getLinkCount() == row.links);
        CHECK(label->getContentSize().width == Label::measure(row.shown, "Helvetica", 20).width);
    }

    Stage stage;
    std::string mail = "From " + richText::escape("[link]Rex[/link] [u]") + ": see [link]here[/link] or [link]there[/link]";
    auto* label = CCRichLabelTTF::create(mail, "Helvetica", 20, {300, 0});
    label->setPosition(320, 400);
    auto* view = ClipNode::create({640, 852});
    view->addChild(label);
    stage.scene->addChild(view);
    REQUIRE(label->getLinkCount() == 2);  // a player's own brackets shift no numbers
    CHECK(CCImage_richlabel::measureRichString(mail.c_str(), "Helvetica", 20, 0) ==
          Label::measure("From [link]Rex[/link] [u]: see here or there", "Helvetica", 20));
    std::vector<int> heard;
    for (int i : {0, 1})
        label->setLinkTarget(i,
                             CallFunc::createWithObject([&](Ref* number) { heard.push_back(dynamic_cast<Integer*>(number)->getValue()); }));
    auto touch = [&](int link, Vec2 drag) {
        Rect place = label->placeOfLink(link);
        Vec2 point = label->convertToWorldSpace({place.getMidX(), place.getMidY()});
        auto& dispatcher = EventDispatcher::getInstance();
        dispatcher.dispatchTouches(TouchPhase::began, {{0, point}});
        dispatcher.dispatchTouches(TouchPhase::moved, {{0, point + drag}});
        dispatcher.dispatchTouches(TouchPhase::ended, {{0, point + drag}});
    };
    touch(1, {});
    touch(0, {0, 60});  // scrolls
    touch(0, {3, 3});
    view->setContentSize({640, 300});  // scrolled out of sight
    touch(0, {});
    CHECK(heard == std::vector<int>{1, 0});

    // Of two links in neighbouring lines, the one under the finger.
    view->setContentSize({640, 852});
    label->setString("[link]above[/link]\n[link]below[/link]");
    stage.tap(label->convertToWorldSpace({10, label->placeOfLink(1).getMaxY() - 2}));
    CHECK(heard == std::vector<int>{1, 0, 1});
}
