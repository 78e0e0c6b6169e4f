/*
 * Reads commands line by line and plays them on the game as a player would, with one answer for
 * each. run() takes the lines, answer() finds the row in commands(), checks the number of words,
 * starts the game if the row needs it, and calls the row's method. The methods move the game on by
 * stepping the host frame by frame, so their waits count game time and not the wall clock. Errors
 * are thrown as Failure from wherever they occur and become an "error: " line in run(), after
 * which the next command is read.
 */
#include "driver.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "billing.h"
#include "chat_module.h"
#include "commands/net/LogoutCommand.h"
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/core/SceneController.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/terminal.h"
#include "engine/base/utf8.h"
#include "engine/host/files.h"
#include "engine/host/process_memory.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"
#include "gesture.h"
#include "java_standin.h"
#include "screen_names.h"
#include "server/handlers.h"
#include "server_words.h"
#include "sign_in.h"
#include "social_network.h"
#include "view/tutorial/GuideController.h"
#include "view/tutorial/GuideView.h"
#include "view/tutorial/tutorialParts.h"
#include "window_faults.h"
#include <climits>
#include <filesystem>
#include <fmt/ranges.h>
#include <fstream>
#include <istream>
#include <ostream>
#include <sstream>

namespace {
// Since it never returns, a method may end with it without giving a value, as signin() does.
[[noreturn]] void fail(std::string what) { throw Failure{std::move(what)}; }

// The whole text must be a number (or two with `between` in the middle): a slip of the fingers shall not pass for 0.
std::optional<double> numberIn(const std::string& text) {
    // strtod stops at the first character that isn't part of a number, so "12x" leaves `end` at
    // the x and is refused. An empty text leaves it at the closing zero and needs its own test.
    // "inf" and "nan" would parse, and isfinite turns them away.
    char* end = nullptr;
    double value = std::strtod(text.c_str(), &end);
    if (text.empty() || *end || !std::isfinite(value)) return std::nullopt;
    return value;
}
// Splits at the first `between`, and both halves must be numbers: "640x1136" gives (640, 1136),
// while "640x" gives nothing.
std::optional<Vec2> pairIn(const std::string& text, char between) {
    size_t middle = text.find(between);
    if (middle == std::string::npos) return std::nullopt;
    auto first = numberIn(text.substr(0, middle)), second = numberIn(text.substr(middle + 1));
    if (!first || !second) return std::nullopt;
    return Vec2(float(*first), float(*second));
}

double seconds(const std::string& text) {
    auto value = numberIn(text);
    if (!value || *value < 0) fail("not a number of seconds: " + text);
    return *value;
}
Vec2 point(const std::string& text) {
    auto value = pairIn(text, ',');
    if (!value) fail("not a point: " + text);
    return *value;
}
}

// The arguments column is more than help: answer() reads from it how many words a command takes. A
// name in brackets is optional, a single "|" between blanks ends the count, and some words, such
// as NAME or TEXT, let the rest of the line hold blanks. A new kind of argument that may hold
// blanks has to be added there too.
const std::vector<Driver::Command>& Driver::commands() {
    // clang-format off
    static const std::vector<Command> all = {
        // name, arguments, function, before the game, what it does
        {"wait",       "SECONDS",                   &Driver::wait,       false, "lets game time pass, frame by frame; `clock` is quicker for hours"},
        {"until",      "NAME [SECONDS]",            &Driver::until,      false, "waits for a node on screen, 30 s at most"},
        {"tap",        "NAME | X,Y",                &Driver::tap,        false, "touches a node's middle, or a point of the 640-wide view, y up"},
        {"drag",       "X,Y X,Y SECONDS",           &Driver::drag,       false, "moves a finger"},
        {"pinch",      "X,Y FACTOR SECONDS",        &Driver::pinch,      false, "moves two fingers about a point"},
        {"wheel",      "X,Y NOTCHES",               &Driver::wheel,      false, "turns the mouse's wheel there; below 0 towards the player"},
        {"type",       "TEXT",                      &Driver::type,       false, "types into the open field; \\n is the return key"},
        {"key",        "back",                      &Driver::key,        false, "the phone's key"},
        {"keyboard",   "POINTS",                    &Driver::keyboard,   false, "how high the phone's keyboard stands over the screen, for the open field and those to come"},
        {"find",       "NAME",                      &Driver::find,       false, "path, class, rectangle, visible or hidden, text"},
        {"tree",       "[NAME | DEPTH]",            &Driver::tree,       false, "the visible nodes, or those of one, and which source made a window"},
        {"faults",     "",                          &Driver::faults,     false, "what a player can't read or tap in the open windows"},
        {"windows",    "[FEATURE]",                 &Driver::windows,    true,  "what `open` knows: name, level of the sample city, fixture, and the source that lists it"},
        {"open",       "VIEW",                      &Driver::open,       false, "a window by its name, with sample data, after its fixture"},
        {"close",      "",                          &Driver::close,      false, "all windows"},
        {"login",      "",                          &Driver::login,      false, "anew: the client forgets, the server doesn't"},
        {"server",     "WORD [TEXT]",               &Driver::server,     false, "changes what the server knows, or lets another lord act: see below"},
        {"billing",    "buy|cancel|fail|hold|list", &Driver::billing,    true,  "how the next purchase ends (hold: paid, never reported); receipts"},
        {"photo",      "FILE",                      &Driver::photo,      true,  "the picture that the next visit to the phone's album brings, or \"cancel\""},
        {"signin",     "NAME",                      &Driver::signin,     true,  "who the next sign-in to an outside account is: a test person, \"cancel\", \"fail\" or \"ask\""},
        {"guide",      "[follow|STEP]",             &Driver::guide,      false, "the tutorial's step, its target and the hole over it; begins a step; or does by a tap what the running one asks"},
        {"social",     "TEXT",                      &Driver::social,     true,  "send|cancel: the network's next dialog; request NAME: that test person invites the player; link ADDRESS: opens the game by it"},
        {"shot",       "FILE",                      &Driver::shot,       false, "the screen as a PNG"},
        {"stats",      "",                          &Driver::stats,      false, "frame times, draw calls, nodes, live objects, memory"},
        {"background", "",                          &Driver::background, false, "the player turns to another app"},
        {"foreground", "",                          &Driver::foreground, false, "and comes back"},
        {"screen",     "WIDTHxHEIGHT",              &Driver::screen,     true,  "another phone"},
        {"language",   "CODE",                      &Driver::language,   true,  "en, zh_CN"},
        {"clock",      "HH:MM",                     &Driver::clock,      true,  "goes on to that time of day, UTC"},
        {"module",     "CALL [TEXT]",               &Driver::module,     false, "a call of the phone's own chat, with --chat-module; `lines`: what it holds"},
        {"help",       "",                          &Driver::help,       true,  "this list"},
        {"quit",       "",                          &Driver::quit,       true,  "ends the game as a player would"},
    };
    // clang-format on
    return all;
}

// Goes on after a failed command and tells at the end whether any failed. Only Failure is caught
// here; any other exception leaves the loop.
int Driver::run(std::istream& in) {
    bool anyFailed = false;
    for (std::string line; !m_quit && std::getline(in, line);) {
        // Lines from a Windows file end with a carriage return, which would otherwise stick to the
        // last argument.
        if (line.ends_with('\r')) line.pop_back();
        // A comment needs its # in the first column.
        if (line.find_first_not_of(' ') == std::string::npos || line[0] == '#') continue;
        std::string text;
        try {
            text = answer(line);
        } catch (const Failure& failure) {
            text = "error: " + failure.what;
            anyFailed = true;
        }
        // endl also flushes, so a program that reads along gets each answer before it sends the
        // next command.
        m_out << forTerminal(text) << std::endl;
    }
    return anyFailed;
}

// Methods get the arguments twice: as `words` split at blanks, and as `text` with its inner blanks
// kept, for names and texts made of several words.
std::string Driver::answer(const std::string& line) {
    std::istringstream stream(line);
    std::string name, text;
    stream >> name >> std::ws;
    std::getline(stream, text);
    // For a text of nothing but blanks, find_last_not_of gives npos, and npos + 1 is 0: all of it
    // is erased.
    text.erase(text.find_last_not_of(' ') + 1);
    Words words;
    std::istringstream parts(text);
    for (std::string word; parts >> word;) words.push_back(word);

    auto command = std::find_if(commands().begin(), commands().end(), [&](auto& row) { return name == row.name; });
    if (command == commands().end()) fail("unknown command " + name + "; \"help\" lists them");
    std::istringstream arguments(command->arguments);
    // "NAME [SECONDS]" gives least 1 and most 2. "NAME | X,Y" stops at the bar with 1 and 1, and
    // "[NAME | DEPTH]" with 0 and 1. "buy|cancel|fail|hold|list" has no blanks and is a single
    // word.
    size_t least = 0, most = 0;
    bool takesRest = false;
    for (std::string word; arguments >> word; ++most) {
        if (word == "|") break;
        least += word[0] != '[';
        takesRest |=
            word == "NAME" || word == "[NAME" || word == "TEXT" || word == "[TEXT]" || word == "FILE" || word == "VIEW";  // may hold blanks
    }
    // The message is the command's own usage.
    if (words.size() < least || (words.size() > most && !takesRest)) fail(fmt::format("{} {}", command->name, command->arguments));
    // The first command that needs the game starts it, on a screen of the default size if there is
    // none yet. A script that wants another size has to say `screen` before that.
    if (!command->beforeGame) {
        constexpr int width = 640, height = 1136;
        if (!m_host.hasScreen() && !m_host.openScreen(width, height)) fail("no offscreen drawing here");
        if (!m_host.launch()) fail("the game can't start");
    }
    m_host.bePatient();
    std::string result = (this->*command->run)(words, text);
    // Checked after the command has run: even one that did its work fails if the server was asked
    // for something it doesn't know, and its own result is then not printed.
    if (const auto unknown = server::takeUnknownRequests(); !unknown.empty())
        fail(fmt::format("the server has no row for {}", fmt::join(unknown, ", ")));
    return result.empty() ? "ok" : result;
}

// Looks for a place known to the application first, then for nodes by name. A place is returned
// even if it's out of sight; a node only if it's on screen.
Node* Driver::node(const std::string& name) {
    if (Node* place = m_host.application().findPlace(name)) return place;
    // "Card#2" gives number 2 and the name "Card". If no number of 1 or more follows the mark, or
    // the mark is the first character, the whole text remains the name.
    size_t mark = name.rfind('#'), number = 1;
    std::string plain = name;
    if (mark != std::string::npos && mark > 0)
        if (auto value = numberIn(name.substr(mark + 1)); value && *value >= 1) {
            number = size_t(*value);
            plain = name.substr(0, mark);
        }
    auto found = findNodes(plain);
    if (found.size() < number) return nullptr;
    // The number counts all matches, hidden ones too. If the chosen one isn't on screen the answer
    // is null, and not the next match.
    return isOnScreen(found[number - 1]) ? found[number - 1] : nullptr;
}

void Driver::wait(double seconds) {
    // Only the last frame is drawn.
    for (double left = seconds; left > 1e-6 && !Director::getInstance()->isEnded();) {
        // Subtracting fractions leaves tiny remains, and the 1e-6 keeps these from costing another
        // frame: with frames of 0.025 s, a wait of 0.1 s takes four. A wait of 0 takes none.
        left -= m_host.interval();
        m_host.step(left <= 1e-6);
    }
}

// Blocks until the gesture is over. It first lets frames pass while the popups are resting at the
// point where the finger comes down.
void Driver::play(Gesture gesture) {
    while (popups().isResting(gesture.start())) m_host.step(false);
    // advance() runs at least once, and the frame after the last movement is the only one drawn.
    for (bool moves = true; moves;) {
        moves = gesture.advance(m_host.interval());
        m_host.step(!moves);
    }
}

std::string Driver::wait(const Words& words, const std::string&) {
    wait(seconds(words[0]));
    return {};
}

std::string Driver::until(const Words& words, const std::string& text) {
    std::string name = text;
    double longest = 30;
    // With more than one word, a last word that is a number is taken as the time: "Hello World 5"
    // waits 5 s for "Hello World". A name that itself ends in a number needs the time after it, as
    // in "Level 5 30".
    if (words.size() > 1)
        if (auto value = numberIn(words.back())) {
            longest = *value;
            name.erase(name.rfind(words.back()));
            name.erase(name.find_last_not_of(' ') + 1);
        }
    // Looks before it waits, so a node that is there already costs no waiting. The limit is in
    // game time.
    for (double waited = 0; !node(name); waited += m_host.interval()) {
        if (waited >= longest || Director::getInstance()->isEnded()) fail(fmt::format("no {} on screen after {} s", name, longest));
        m_host.step(false);
    }
    m_host.step();  // so that a shot shows it
    return {};
}

// Far land behind a tilted camera is mirrored on the screen: there it's the way over the ground that counts.
static Vec2 wayToMiddle(const Node* place) {
    // Gives the way that the finger has to drag, in the parent's units if it goes over the ground
    // and in screen units otherwise. A place without a parent has no way over the ground and so
    // takes the second.
    const Vec2 middle = Vec2(Director::getInstance()->getWinSize()) / 2;
    const Vec2 overGround = place->getParent() ? place->getParent()->convertToNodeSpace(middle) - place->getPosition() : Vec2();
    // The ground counts from four half heights on: in a view 1136 high the half is 568, and the
    // limit 2272.
    return overGround.length() > 4 * middle.y ? overGround : middle - middleOf(place);
}

// Drags the map, as a person would, until the place is clear of the screen's edges and what lies along them. A finger that comes down on
// a bubble moves nothing: the next one takes other ground.
void Driver::bringIntoSight(const std::string& name) {
    // In a view of 640 by 1136 the middle is (320, 568) and the reach (190, 338): a place is in
    // sight if it's at most that far from the middle, on both axes.
    const Vec2 middle = Vec2(Director::getInstance()->getWinSize()) / 2, reach = middle - Vec2(130, 230);
    constexpr Vec2 starts[] = {{0, 10}, {-90, -120}, {110, 130}, {60, -190}, {-120, 70}};
    size_t start = 0;
    // Ends after 100 drags, or when all the starting points have failed. It doesn't report this;
    // tap() finds out by itself whether the target can be seen.
    for (int drags = 0; drags < 100 && start < std::size(starts); ++drags) {
        const Node* place = m_host.application().findPlace(name);
        // Points and the names of ordinary nodes aren't places, so for them no drag takes place.
        if (!place) return;
        const Vec2 before = middleOf(place), way = wayToMiddle(place);
        if (std::abs(way.x) <= reach.x && std::abs(way.y) <= reach.y) return;
        const Vec2 from = middle + starts[start];
        // A drag covers 300 at most on each axis, so that the finger stays near the middle; a
        // longer way takes several rounds.
        play(Gesture({{from, from + Vec2(std::clamp(way.x, -300.f, 300.f), std::clamp(way.y, -300.f, 300.f))}}, 0.5, 0.15));
        // Looked up anew, because the node from before the drag may no longer exist.
        place = m_host.application().findPlace(name);
        // It hasn't moved: something took the touch, or the map ends or is locked.
        if (place && middleOf(place) == before) ++start;
    }
}

std::string Driver::tap(const Words&, const std::string& text) {
    bringIntoSight(text);
    // Text that reads as a point is touched as it is, without a look at what lies there. Anything
    // else is a name.
    std::optional<Vec2> place = pairIn(text, ',');
    if (!place) {
        Node* target = node(text);
        if (!target) fail("no " + text + " on screen");
        Size size = shownSize(target);
        // The middle is taken in the node's own space and then converted, so that scaling and
        // moving by its parents are counted in.
        place = target->convertToWorldSpace({size.width / 2, size.height / 2});
        // A node can be on screen while its middle is covered or cut off, and then the touch would
        // reach something else.
        if (!isSeen(target, {*place, {}})) fail("the middle of " + text + " is out of sight");
    }
    // Start and end are the same point: the finger comes down and goes up without moving.
    play(Gesture({{*place, *place}}, 0));
    return {};
}

std::string Driver::drag(const Words& words, const std::string&) {
    play(Gesture({{point(words[0]), point(words[1])}}, seconds(words[2])));
    return {};
}

std::string Driver::pinch(const Words& words, const std::string&) {
    auto factor = numberIn(words[1]);
    if (!factor || *factor <= 0) fail("not a factor: " + words[1]);
    play(Gesture::pinch(point(words[0]), float(*factor), seconds(words[2])));
    return {};
}

std::string Driver::wheel(const Words& words, const std::string&) {
    const auto notches = numberIn(words[1]);
    if (!notches || *notches == 0) fail("not a number of notches: " + words[1]);
    play(Gesture::wheel(point(words[0]), int(*notches)));
    return {};
}

std::string Driver::type(const Words&, const std::string& text) {
    TextInput& input = TextInput::getInstance();
    for (size_t at = 0; at < text.size();) {  // a key after another
        // Asked before each key, since the one before may have closed the field, as the return key
        // can.
        if (!input.getTarget()) fail("no field is open");
        // The two characters backslash and n in the command stand for one line feed. Other text
        // goes in by whole UTF-8 characters, so one of several bytes is never torn apart.
        bool lineFeed = text.compare(at, 2, "\\n") == 0;
        size_t length = lineFeed ? 2 : size_t(decodeUtf8(text, at).length);
        input.insertText(lineFeed ? "\n" : text.substr(at, length));
        at += length;
    }
    m_host.step();
    return {};
}

std::string Driver::key(const Words& words, const std::string&) {
    if (words[0] != "back") fail("the phone has only the key back");
    // Press and release fall into different frames, so the game sees the key held for one frame.
    m_host.pressBack(true);
    m_host.step(false);
    m_host.pressBack(false);
    m_host.step();
    return {};
}

std::string Driver::keyboard(const Words& words, const std::string&) {
    const auto points = numberIn(words[0]);
    if (!points || *points < 0) fail("not a height: " + words[0]);
    TextInput::getInstance().setKeyboardHeight(float(*points));
    m_host.step();
    return {};
}

// A place comes first, then a numbered match on screen, then all matches by name. That last way
// lists hidden nodes too, which node() would not return.
std::string Driver::find(const Words&, const std::string& text) {
    std::string lines;
    auto add = [&lines](Node* node) { lines += (lines.empty() ? "" : "\n") + describe(node); };
    if (Node* place = m_host.application().findPlace(text)) add(place);
    else if (text.rfind('#') != std::string::npos && node(text)) add(node(text));
    else
        for (Node* match : findNodes(text)) add(match);
    if (lines.empty()) fail("nothing is called " + text);
    return lines;
}

std::string Driver::tree(const Words&, const std::string& text) {
    // A number is a depth and other text a name; no text means everything. For a name `depth` is
    // empty, and the comparison with 1000 below is then false.
    std::optional<double> depth = text.empty() ? INT_MAX : numberIn(text);
    if (!text.empty() && depth >= 1000) depth.reset();  // a building's id
    const int deepest = depth ? int(*depth) : INT_MAX;
    std::string lines;
    // A std::function, because the lambda has to call itself. A hidden node takes its whole branch
    // out of the list. The depth starts at 0, so `tree 2` prints three levels.
    std::function<void(Node*, int)> add = [&](Node* node, int depth) {
        if (!node->isVisible() || depth > deepest) return;
        Rect box = rectangleOf(node);
        std::string name = inOneLine(node->getName()), text = inOneLine(textOf(node));
        auto* view = dynamic_cast<const LayoutView*>(node);
        std::string source = view ? view->source() : "";
        lines += fmt::format("{}{}{} {:.0f},{:.0f} {:.0f}x{:.0f}{}{}\n",
                             std::string(size_t(depth) * 2, ' '),
                             classOf(node),
                             name.empty() ? "" : " " + name,
                             box.origin.x,
                             box.origin.y,
                             box.size.width,
                             box.size.height,
                             text.empty() ? "" : " \"" + text + "\"",
                             source.empty() ? "" : " in " + source);
        for (auto& child : node->getChildren()) add(child.get(), depth + 1);
    };
    if (depth) {
        auto roots = Director::getInstance()->roots();
        // The roots are listed from the last to the first.
        for (auto root = roots.rbegin(); root != roots.rend(); ++root) add(*root, 0);
    } else if (Node* part = node(text)) {
        add(part, 0);
    } else {
        fail("no " + text + " on screen");
    }
    if (!lines.empty()) lines.pop_back();
    return lines;
}

std::string Driver::faults(const Words&, const std::string&) {
    // A fault that is found counts as a failed command, so that run() reports it at the end of a
    // script.
    if (const auto found = windowFaults(); !found.empty()) fail(fmt::format("{}", fmt::join(found, "\n")));
    return {};
}

std::string Driver::windows(const Words& words, const std::string&) {
    // This command also works before the game has started, so the list has to be filled here.
    registerFeatures();
    std::vector<std::string> lines;
    for (const WindowRow* row : features::windows(words.empty() ? "" : words[0]))
        lines.push_back(fmt::format("{}\t{}\t{}\t{}", row->name, row->level, row->fixture, features::sourceOf(row)));
    if (lines.empty()) fail("no windows of " + words[0]);
    return fmt::format("{}", fmt::join(lines, "\n"));
}

// Brings the game into the state that a window needs. A fixture is a list of driver commands with
// semicolons between them; the last one played is remembered and not played again for the next
// window that has the same.
void Driver::prepare(const std::string& fixture) {
    // Also without a fixture: the city's coming closes all windows.
    waitForCity();
    if (fixture.empty() || m_fixture == fixture) return;
    // Noted before its commands run: if one of them opens a window with this same fixture,
    // prepare() returns at once and doesn't start over.
    m_fixture = fixture;
    for (std::string_view command : splitText(fixture, ";")) answer(std::string(command));
    wait(0.2);  // for its pushes
}

void Driver::waitForCity() {
    constexpr double longest = 30;
    // An id of 0 or less means that no scene has been entered yet.
    for (double waited = 0; sceneSwitch().currentSceneId <= 0; waited += m_host.interval()) {
        if (waited >= longest) fail("the login doesn't end");
        m_host.step(false);
    }
}

std::string Driver::close(const Words&, const std::string&) {
    closeAllWindows();
    m_host.step();
    return {};
}

std::string Driver::login(const Words&, const std::string&) {
    LogoutCommand::reloadNow();
    // waitForCity() goes by the scene id and would return at once if the old one still stood.
    // These frames give the reload time to begin.
    wait(0.1);
    waitForCity();
    wait(2);
    return {};
}

std::string Driver::open(const Words&, const std::string& text) {
    // The fixture has to be played before openView(), which builds the window from the data that
    // is there. A view found in neither list is opened without any preparation.
    for (const WindowRow* row : features::windows())
        if (text == row->name) prepare(row->fixture);
    if (const ShowRow* show = features::show(text)) prepare(show->fixture);
    if (!m_host.application().openView(text)) fail("no view " + text);
    m_host.step();
    return {};
}

std::string Driver::server(const Words& words, const std::string& text) {
    waitForCity();
    const std::string result = runServerWord(words, text);
    wait(0.05);  // for its pushes
    return result;
}

std::string Driver::guide(const Words&, const std::string& text) {
    // The colons are needed: inside the class, `guide` is this method.
    GuideController& tutorial = ::guide();
    const auto state = [&] {
        const Rect hole = tutorial.view() ? tutorial.view()->hole() : Rect();
        // An empty step or area is printed as "-", so that the answer always has the same number
        // of fields.
        return fmt::format("{} {} {:.0f},{:.0f} {:.0f}x{:.0f}",
                           tutorial.step().empty() ? "-" : tutorial.step(),
                           tutorial.area().empty() ? "-" : tutorial.area(),
                           hole.origin.x,
                           hole.origin.y,
                           hole.size.width,
                           hole.size.height);
    };
    if (text.empty()) return state();
    if (text != "follow") {
        if (!hasWhatItAwaits(text)) fail("this lesson awaits " + CCCommonUtils::getPropById(text, "awaits"));
        tutorial.setGuide(text);
        m_host.step();
        // The step is compared after a frame has passed, since setGuide() itself doesn't tell
        // whether it began.
        if (tutorial.step() != text) fail("no step " + text + ", or it can't begin");
        return state();
    }
    constexpr double kLongest = 40;
    const std::string before = tutorial.step();
    // Taps about every half second until the step changes. If 40 s go by first, it isn't an error:
    // the state is returned, and the caller sees the old step in it.
    for (double waited = 0; tutorial.step() == before && waited < kLongest; waited += 0.5) {
        const Rect hole = tutorial.view() ? tutorial.view()->hole() : Rect();
        std::optional<Vec2> place;
        // The hole in the cover goes first, then a window that has just come, then the bare
        // target.
        if (hole.size.width > 1) place = Vec2(hole.getMidX(), hole.getMidY());
        else if (tutorial.hasNewWindow()) place = Vec2(Director::getInstance()->getWinSize()) / 2;                     // a tip
        else if (Node* target = tutorial.target(); target && tutorial.of("enforce") == "0") place = middleOf(target);  // without a cover
        // Without a story, a window may have parts of these names.
        const bool isTold = !tutorial.of("plot").empty();
        // A part found here replaces the place chosen above, and the last name found wins: with
        // both m_btnLeft and m_card on screen, the card is tapped.
        for (const char* name : isTold ? std::vector{"m_txtNode", "m_atkBtn"} : std::vector{"m_continueArea", "m_btnLeft", "m_card"})
            if (Node* asked = node(name)) place = middleOf(asked);
        // With nothing to tap, the round only waits, which lets an animation or a story go on.
        if (place) play(Gesture({{*place, *place}}, 0));
        wait(0.5);
    }
    return state();
}

std::string Driver::billing(const Words&, const std::string& text) {
    // The same order as in BillingAnswer, because the position is cast to it: "fail" is at 2,
    // which is BillingAnswer::fail.
    constexpr std::string_view answers[] = {"buy", "cancel", "fail", "hold"};
    if (text == "list") return fmt::format("{}", fmt::join(unconsumedReceipts(), "\n"));
    const auto answer = std::ranges::find(answers, text);
    if (answer == std::end(answers)) fail("buy, cancel, fail, hold or list?");
    setNextBillingAnswer(BillingAnswer(answer - answers));
    return {};
}

std::string Driver::photo(const Words&, const std::string& text) {
    // Made absolute now, so that the file is still found if the working folder changes before the
    // album is visited. An empty path stands for cancelling.
    setNextPhoto(text == "cancel" ? "" : std::filesystem::absolute(text).string());
    return {};
}

std::string Driver::social(const Words& words, const std::string&) {
    // A null answer means that it worked; otherwise it is the reason why not.
    if (const char* why = useSocialNetwork(words)) fail(why);
    return {};
}

std::string Driver::signin(const Words&, const std::string& text) {
    if (setNextSignIn(text)) return {};
    std::string names;
    // Every name gets a comma behind it, and the fixed words of the message below end the list.
    for (const TestPerson& person : testPeople()) names += std::string(person.name) + ", ";
    fail(names + "cancel, fail or ask?");
}

std::string Driver::shot(const Words&, const std::string& text) {
    Director* director = Director::getInstance();
    // Most frames that a command steps through aren't drawn, so the scene is drawn anew before its
    // pixels are read.
    director->drawScene();
    std::vector<uint8_t> png;
    auto pixels = director->getBackend()->readScreen();
    if (!pixels || !encodePng(*pixels, png)) fail("no picture");
    std::ofstream file(text, std::ios::binary);
    // Flushed before the test: otherwise a full disk might show only when the file is closed, and
    // nobody would hear of it.
    if (!file.write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size())).flush()) fail("can't write " + text);
    return {};
}

std::string Driver::stats(const Words&, const std::string&) {
    Director* director = Director::getInstance();
    size_t nodes = 0;
    // Counts hidden nodes as well, so the number can be higher than the lines of `tree`.
    std::function<void(Node*)> count = [&](Node* node) {
        ++nodes;
        for (auto& child : node->getChildren()) count(child.get());
    };
    for (Node* root : director->roots()) count(root);
    auto& textures = TextureCache::getInstance();
    constexpr double megabyte = 1 << 20;
    return fmt::format(
        "frame_ms={:.2f} slowest_ms={:.2f} draw_calls={} vertices={} nodes={} listeners={} objects={} textures={} texture_mb={:.1f} memory_mb={:.1f}",
        m_host.frameTime() * 1000,
        m_host.takeSlowest() * 1000,
        director->getRenderer().drawCalls(),
        director->getRenderer().vertexCount(),
        nodes,
        EventDispatcher::getInstance().listenerCount(),
        liveObjects::count(),
        textures.count(),
        double(textures.bytes()) / megabyte,
        double(processMemory()) / megabyte);
}

std::string Driver::background(const Words&, const std::string&) {
    m_host.toBackground();
    return {};
}

std::string Driver::foreground(const Words&, const std::string&) {
    m_host.toForeground();
    m_host.step();
    return {};
}

std::string Driver::screen(const Words& words, const std::string&) {
    auto size = pairIn(words[0], 'x');
    // Both sides must be from 100 to 4096.
    if (!size || size->x < 100 || size->y < 100 || size->x > 4096 || size->y > 4096) fail("not a screen: " + words[0]);
    if (!m_host.openScreen(int(size->x), int(size->y))) fail("no offscreen drawing here");
    // A running game gets a frame at once, so that it is drawn in the new size.
    if (m_host.isLaunched()) m_host.step();
    return {};
}

std::string Driver::language(const Words& words, const std::string&) {
    m_host.application().setLanguage(words[0]);
    if (m_host.isLaunched()) m_host.step();
    return {};
}

std::string Driver::module(const Words& words, const std::string&) {
    const std::string answer = useChatModule(words);
    // The prefix is cut off, 7 characters, because run() puts it before every failure again.
    if (answer.starts_with("error: ")) fail(answer.substr(7));
    return answer;
}

std::string Driver::clock(const Words& words, const std::string&) {
    // Both parts are read as numbers, so "7:5" is five past seven.
    auto time = pairIn(words[0], ':');
    if (!time || time->x < 0 || time->x > 23 || time->y < 0 || time->y > 59) fail("not a time of day: " + words[0]);
    // The clock can only be moved if game time goes by steps.
    if (!gameClock::usesSteps()) fail("time is real with --connect");
    m_host.setClock(int(time->x), int(time->y));
    if (m_host.isLaunched()) m_host.step();
    return {};
}

std::string Driver::help(const Words&, const std::string&) {
    std::string lines = "NAME: a layout's member, a class, a text, a building's id or site33; NAME#2 is the second match";
    // Built from the same table that answer() uses, so a new row shows up here by itself. The name
    // and arguments are padded to 35 characters.
    for (const Command& command : commands())
        lines += fmt::format("\n{:<35}{}", fmt::format("{} {}", command.name, command.arguments), command.help);
    return lines + "\n" + serverWordsHelp();
}

std::string Driver::quit(const Words&, const std::string&) {
    // run() looks at this before it reads another line: the answer to `quit` is still printed, and
    // what follows it in the script is not read.
    m_quit = true;
    return {};
}
