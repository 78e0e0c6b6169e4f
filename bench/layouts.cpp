// Opening windows: how long their nodes take, beside bare nodes and beside reading the file each time.
#include "engine/host/files.h"
#include "engine/layout/layout.h"
#include "engine/pch.h"
#include "engine/scene/director.h"
#include "measure.h"

// Times each layout three ways: opening it, making as many bare nodes as it has items, and parsing
// its text that is already in memory. The opening is printed in microseconds, the other two as
// ratios. Each time is the lowest of five averages over many rounds, so an attempt that the
// machine disturbed drops out.
static double timeOf(int rounds, const std::function<void()>& work) {  // microseconds, the best of five
    double best = 1e9;
    for (int attempt = 0; attempt < 5; ++attempt)
        best = std::min(best, secondsOf(rounds, [&] {
                                  work();
                                  // The drain is inside the timed work, so releasing the nodes
                                  // counts too and they don't pile up from round to round.
                                  AutoreleasePool::current().drain();
                              }) * 1e6);
    return best;
}

int main() {
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    layoutSettings().frame = [](const std::string&) { return SpriteFrame::createWithTexture(Texture::white(), {0, 0, 60, 60}); };
    std::printf("%-16s %6s %10s %12s %12s %14s\n", "layout", "nodes", "open, us", "bare nodes", "reading it", "of a frame");
    for (const char* name : {"ccbi/gameUI.ccbi", "ccbi/BuildBtnView.ccbi", "ccbi/YesNoDialog.ccbi", "ccbi/StoreBagCell.ccbi"}) {
        auto file = LayoutFile::load(name, "en");
        if (!file) return 1;
        std::string text = FileUtils::getInstance().getString(name);
        double open = timeOf(200, [&] { Layout::load(name); });
        double bare = timeOf(200, [&] {
            Node* root = Node::create();
            // Counts from 1 because the root stands for the first item.
            for (size_t i = 1; i < file->items.size(); ++i) root->addChild(Node::create());
        });
        double reading = timeOf(200, [&] { LayoutFile::parse(text, name, "en"); });
        // The ratios run opposite ways, open over bare but reading over open. With open at 250 us,
        // bare at 100 and reading at 500, the row shows 2.5x, 2.0x and 1.00%.
        std::printf("%-16s %6zu %10.0f %11.1fx %11.1fx %13.2f%%\n",
                    name + 5,
                    file->items.size(),
                    open,
                    open / bare,
                    reading / open,
                    open / 25000 * 100);
    }
}
