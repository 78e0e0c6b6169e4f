#pragma once
// The game's own program beside the test, in real time: a server, and players who join it and act by the driver's commands.
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class GameProcess {
public:
    GameProcess(const std::string& name, const std::vector<std::string>& options);  // in a home of that name, kept until the test ends
    ~GameProcess() { kill(); }
    GameProcess(const GameProcess&) = delete;
    void kill();  // without a word, as when the power fails
    std::string log() const;
    std::string home;

protected:
    int m_process = 0, m_input = -1, m_output = -1;
};

// At an address of its own, for other tests and games have the usual ports of this machine.
class ServerProcess : public GameProcess {
public:
    explicit ServerProcess(const std::vector<std::string>& options = {}, const std::string& name = "server");  // ready when it is made
    static std::string address();
};

class PlayerProcess : public GameProcess {
public:
    explicit PlayerProcess(const std::string& name, const std::string& server = ServerProcess::address(),  // "": he plays alone
                           const std::vector<std::string>& options = {});
    ~PlayerProcess();
    void quit();                                     // as a player does; without it the process is killed
    std::string play(const std::string& commands);   // between ";"; the last answer. One that fails ends the test.
    std::string tryOut(const std::string& command);  // one; its answer, which may be an error
    bool sees(const std::string& name) { return !tryOut("until " + name + " 0").starts_with("error"); }
    std::string read(const std::string& label);
    void see(const std::string& name);  // waits for it, for minutes if need be
    void seeNoMore(const std::string& name);
    // Taps the button as soon as it stands still, and again until its effect shows: a player tries again too when the line is down.
    void press(const std::string& button, const std::string& effect);
    void write(const std::string& field, const std::string& text);

private:
    std::string readLine();
    std::string answerTo(const std::string& command);  // while the lock is held
    [[noreturn]] void fail(const std::string& what);
    void idle();  // the game goes on while nobody tells the player what to do
    std::string m_name, m_read;
    std::mutex m_mutex;
    bool m_isOver = false;
    std::thread m_idling;
};
