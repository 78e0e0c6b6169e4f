#pragma once
// The game's data files are found while it lives: for tests of the server's rules that start no game.
#include "engine/host/files.h"

struct PackagedData {
    PackagedData() { use(BUILD_DIR "/data/"); }
    ~PackagedData() { use(m_before); }

private:
    static void use(const std::string& folder) { FileUtils::getInstance().setRoots(folder, FileUtils::getInstance().getWritablePath()); }
    std::string m_before = FileUtils::getInstance().getPackagedPath();
};
