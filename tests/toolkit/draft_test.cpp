/*
 * Drafts a layout for YesNoDialog with the project's own scripts in a fresh folder of the build,
 * then lets the box load it, wants no difference between the two, and taps its button.
 */
#include "Ext/GUI/YesNoDialog.h"
#include "engine/host/files.h"
#include "tests/game.h"
#include "tests/test.h"
#include <filesystem>

TEST_CASE("a layout that is drafted from a binding table works") {
    const std::string folder = std::filesystem::canonical(BUILD_DIR).string() + "/draft-test/";
    FileUtils::remove(folder);
    FileUtils::makeFolder(folder);
    const std::string commands = "cd '" SOURCE_DIR "/data/layouts' && cp -r pieces *.py show-layout '" + folder +
                                 "' && ./draft-layout YesNoDialog >'" + folder + "YesNoDialog.txt' && cd '" + folder +
                                 "' && ./show-layout --flat .";
    REQUIRE(std::system(commands.c_str()) == 0);

    Game game;
    FileUtils::getInstance().addSearchPath(folder);  // others are closed to layouts
    const std::string usual = std::exchange(layoutFolder, folder);
    // The list begins with an entry, so a box that never loads its layout fails the check below
    // instead of passing with nothing found.
    std::vector<std::string> differences{"not loaded"};
    LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) { differences = layout.differences(); };
    bool agreed = false;
    YesNoDialog::show("?", [&] { agreed = true; });
    LayoutView::onLoaded = nullptr;
    layoutFolder = usual;
    CHECK(differences.empty());
    game.play("tap m_btnOk");
    CHECK(agreed);
}
