#pragma once
// Plays by commands, one a line, and answers each with a line (or a tree). Time moves only by commands.
#include "host.h"
#include <iosfwd>
#include <optional>
#include <vector>

class Driver {
public:
    Driver(Host& host, std::ostream& out) : m_host(host), m_out(out) {}
    int run(std::istream& in);  // until "quit" or the end of the input; 1 if any command failed

    using Words = std::vector<std::string>;
    // The answer; a thrown Failure is answered as "error: ...".
    struct Command {
        const char *name, *arguments;
        std::string (Driver::*run)(const Words& words, const std::string& text);  // `text`: all that follows the name
        bool beforeGame = false;                                                  // can come before the game starts; the others start it
        const char* help;
    };

private:
    static const std::vector<Command>& commands();
    std::string answer(const std::string& line);
    Node* node(const std::string& name);  // the one on screen that is meant; a failure when there is none
    void bringIntoSight(const std::string& place);
    void play(class Gesture gesture);
    void wait(double seconds);
    void waitForCity();
    void prepare(const std::string& fixture);  // of a window, unless it was the last one's too

    std::string wait(const Words& words, const std::string& text);
    std::string until(const Words& words, const std::string& text);
    std::string tap(const Words& words, const std::string& text);
    std::string drag(const Words& words, const std::string& text);
    std::string pinch(const Words& words, const std::string& text);
    std::string wheel(const Words& words, const std::string& text);
    std::string type(const Words& words, const std::string& text);
    std::string key(const Words& words, const std::string& text);
    std::string keyboard(const Words& words, const std::string& text);
    std::string find(const Words& words, const std::string& text);
    std::string tree(const Words& words, const std::string& text);
    std::string faults(const Words& words, const std::string& text);
    std::string windows(const Words& words, const std::string& text);
    std::string close(const Words& words, const std::string& text);
    std::string login(const Words& words, const std::string& text);
    std::string open(const Words& words, const std::string& text);
    std::string server(const Words& words, const std::string& text);
    std::string billing(const Words& words, const std::string& text);
    std::string photo(const Words& words, const std::string& text);
    std::string social(const Words& words, const std::string& text);
    std::string signin(const Words& words, const std::string& text);
    std::string guide(const Words& words, const std::string& text);
    std::string shot(const Words& words, const std::string& text);
    std::string stats(const Words& words, const std::string& text);
    std::string background(const Words& words, const std::string& text);
    std::string foreground(const Words& words, const std::string& text);
    std::string screen(const Words& words, const std::string& text);
    std::string module(const Words& words, const std::string& text);
    std::string language(const Words& words, const std::string& text);
    std::string clock(const Words& words, const std::string& text);
    std::string help(const Words& words, const std::string& text);
    std::string quit(const Words& words, const std::string& text);

    Host& m_host;
    std::ostream& m_out;
    std::string m_fixture;
    bool m_quit = false;
};
