#include "processes.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "test.h"
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// A busy machine may be slow. Only a program that has stopped answering takes as long.
constexpr int kPatience = 180, kLongestAnswer = 600;  // seconds

static const std::string& homesFolder() {
    static const struct Folder {
        std::string path = fmt::format("{}/test-homes/{}-processes", BUILD_DIR, getpid());
        ~Folder() { FileUtils::remove(path); }
    } folder;
    return folder.path;
}

static std::string realPath(const std::string& path) { return std::filesystem::weakly_canonical(path); }  // each process has its own folder

GameProcess::GameProcess(const std::string& name, const std::vector<std::string>& options) : home(realPath(homesFolder()) + "/" + name) {
    FileUtils::makeFolder(home);
    std::vector<std::string> words{realPath(BUILD_DIR "/desktop"), "--data", realPath(BUILD_DIR "/data"), "--home", home};
    words.insert(words.end(), options.begin(), options.end());
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    const std::string logFile = home + "/log";
    int input[2], output[2];
    REQUIRE(pipe2(input, O_CLOEXEC) == 0);
    REQUIRE(pipe2(output, O_CLOEXEC) == 0);
    m_process = fork();
    REQUIRE(m_process >= 0);
    if (m_process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // a suite may crash, or take too long
        const int log = open(logFile.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0644);
        dup2(input[0], 0);
        dup2(output[1], 1);
        dup2(log, 2);
        execv(arguments[0], arguments.data());
        _exit(127);
    }
    close(input[0]);
    close(output[1]);
    m_input = input[1];
    m_output = output[0];
}

void GameProcess::kill() {
    if (m_process <= 0) return;
    ::kill(m_process, SIGKILL);
    waitpid(std::exchange(m_process, 0), nullptr, 0);
    close(m_input);
    close(m_output);
}

std::string GameProcess::log() const {
    const auto bytes = FileUtils::read(home + "/log");
    return bytes ? std::string(bytes->begin(), bytes->end()) : "";
}

// --- the server

std::string ServerProcess::address() {
    const int number = getpid();
    return fmt::format("127.{}.{}.{}", 1 + (number >> 16) % 250, (number >> 8) & 255, number & 255);
}

static std::vector<std::string> serverOptions(std::vector<std::string> options) {
    options.insert(options.begin(), {"--server-only", "--headless", "--listen", ServerProcess::address()});
    return options;
}

ServerProcess::ServerProcess(const std::vector<std::string>& options, const std::string& name) : GameProcess(name, serverOptions(options)) {
    const auto starts = [this] {
        const std::string text = log();
        size_t count = 0;
        for (size_t at = 0; (at = text.find("listens", at)) != text.npos; ++at) ++count;
        return count;
    };
    const size_t before = starts();  // in the same home
    for (int i = 0; i < kPatience * 50 && starts() == before; ++i) {
        REQUIRE_MESSAGE(waitpid(m_process, nullptr, WNOHANG) == 0, log());
        usleep(20'000);
    }
    REQUIRE(starts() > before);
}

// --- a player

static std::vector<std::string> playerOptions(const std::string& server, std::vector<std::string> options) {
    options.push_back("--headless");
    if (!server.empty()) options.insert(options.end(), {"--connect", server});
    return options;
}

PlayerProcess::PlayerProcess(const std::string& name, const std::string& server, const std::vector<std::string>& options)
    : GameProcess(name, playerOptions(server, options)), m_name(name), m_idling([this] { idle(); }) {}

PlayerProcess::~PlayerProcess() {
    std::unique_lock lock(m_mutex);
    m_isOver = true;
    lock.unlock();
    m_idling.join();
}

void PlayerProcess::quit() {
    std::lock_guard lock(m_mutex);
    m_isOver = true;
    REQUIRE(::write(m_input, "quit\n", 5) == 5);
    while (!readLine().starts_with("error")) {
    }  // until its output ends
}

std::string PlayerProcess::readLine() {
    for (;;) {
        if (const size_t end = m_read.find('\n'); end != m_read.npos) {
            const std::string line = m_read.substr(0, end);
            m_read.erase(0, end + 1);
            return line;
        }
        pollfd ready{m_output, POLLIN, 0};
        char bytes[4096];
        const ssize_t count = poll(&ready, 1, kLongestAnswer * 1000) > 0 ? ::read(m_output, bytes, sizeof bytes) : 0;
        if (count <= 0) return "error: the program doesn't answer";
        m_read.append(bytes, size_t(count));
    }
}

std::string PlayerProcess::tryOut(const std::string& command) {
    std::lock_guard lock(m_mutex);
    return answerTo(command);
}

std::string PlayerProcess::answerTo(const std::string& command) {
    const std::string line = command + "\n";
    return ::write(m_input, line.data(), line.size()) == ssize_t(line.size()) ? readLine() : "error: the program has ended";
}

void PlayerProcess::fail(const std::string& what) {
    const std::string picture = realPath(BUILD_DIR) + "/failed-" + m_name + ".png";
    tryOut("shot " + picture);
    FAIL(m_name, ": ", what, "\n", picture, "\n", log());
    std::abort();  // FAIL throws
}

std::string PlayerProcess::play(const std::string& commands) {
    std::string answer;
    for (std::string_view part : splitText(commands, ";")) {
        const std::string command(part.substr(std::min(part.find_first_not_of(' '), part.size())));
        if (command.empty()) continue;  // which has no answer
        answer = tryOut(command);
        if (answer.starts_with("error")) fail(command + ": " + answer);
    }
    return answer;
}

std::string PlayerProcess::read(const std::string& label) {
    const std::string line = play("find " + label + "#1");
    const size_t quote = line.find('"');
    return quote == line.npos ? "" : line.substr(quote + 1, line.size() - quote - 2);
}

void PlayerProcess::see(const std::string& name) { play(fmt::format("until {} {}", name, kPatience)); }

void PlayerProcess::seeNoMore(const std::string& name) {
    for (int i = 0; i < kPatience * 2 && sees(name); ++i) play("wait 0.5");
    if (sees(name)) fail(name + " is still there");
}

void PlayerProcess::press(const std::string& button, const std::string& effect) {
    constexpr int kTries = kPatience / 4;
    for (int i = 0; i < kTries; ++i) {
        std::string before, now = tryOut("find " + button + "#1");
        for (int frames = 0; frames < 20 && now != before; ++frames) {
            tryOut("wait 0.1");
            before = std::exchange(now, tryOut("find " + button + "#1"));
        }
        tryOut("tap " + button);
        if (!tryOut("until " + effect + " 4").starts_with("error")) return;
    }
    fail(fmt::format("{} doesn't lead to {}", button, effect));
}

void PlayerProcess::write(const std::string& field, const std::string& text) {
    see(field);
    play("wait 0.3; tap " + field + "; type " + text);
}

void PlayerProcess::idle() {
    for (;; usleep(100'000)) {
        std::lock_guard lock(m_mutex);
        if (m_isOver) return;
        answerTo("wait 0.05");
    }
}
