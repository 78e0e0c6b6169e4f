// What effects, figures and the world's ground cost in a frame, without GL. The alternative is the least that any engine must do: a
// flat loop that moves as many points and writes as many corners.
#include "Ext/GUI/VQTMXTiledMap.h"
#include "engine/base/log.h"
#include "engine/fx/particles.h"
#include "engine/gfx/renderer.h"
#include "engine/host/files.h"
#include "engine/pch.h"
#include "engine/skeleton/skeleton_node.h"
#include "measure.h"

// Microseconds a frame.
template <class Frame> static double measure(Frame frame) {
    // Twenty frames go untimed, so that the first fill of buffers and caches stays out of the
    // result.
    for (int i = 0; i < 20; ++i) frame();
    return secondsOf(200, frame) * 1e6;
}

// The least that can draw a frame: a root node, a renderer and a backend. Each case below makes
// its own, so that nothing from the case before is still drawn.
struct Screen {
    Renderer renderer;
    CCSafeObject<Node> root = Node::create();
    // Takes the finished draw list and drops it, so the figures hold the engine's work and no GL.
    struct Nothing : DrawBackend {
        void execute(DrawList&, Size) override {}
    } backend;
    // The root belongs to no running scene, so it is entered and left by hand.
    Screen() { root->onEnter(); }
    ~Screen() { root->onExit(); }
    // One frame at 40 a second: time passes for the nodes first, then the tree is visited and its
    // draw list handed over.
    void frame() {
        Scheduler::getInstance().update(0.025f);
        renderer.begin({640, 852}, Mat4());
        root->visit(renderer, Affine(), true);
        renderer.finish(backend);
    }
};

static void row(const char* what, double ours, double flat) { fmt::print("{:<52}{:8.0f} us{:8.1f} x\n", what, ours, ours / flat); }

int main() {
    setLogLevel(LogLevel::error);
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    constexpr int count = 10000;
    struct Point {
        float x, y, dx, dy, size, growth;
    };
    std::vector<Point> points(count, {100, 100, 1, 1, 5, 0.1f});
    std::vector<Vertex> corners(count * 4);
    double flat = measure([&] {
        for (int i = 0; i < count; ++i) {
            Point& p = points[i];
            p.x += p.dx * 0.025f;
            p.y += p.dy * 0.025f;
            p.size += p.growth * 0.025f;
            // The two bits of k choose the corner, bit 0 in x and bit 1 in y: k = 2 gives x, y +
            // size and the texture point 0, 1.
            for (int k = 0; k < 4; ++k)
                corners[i * 4 + k] = {p.x + (k & 1 ? p.size : 0), p.y + (k & 2 ? p.size : 0), float(k & 1), float(k >> 1), 0xffffffff};
        }
    });
    fmt::print("{:<52}{:8.0f} us\n", "flat loop over 10,000 points", flat);

    {
        Screen screen;
        ParticleEffect effect;
        effect.count = 50;
        effect.settings.life = 1;
        effect.settings.lifeVariance = 0.2f;
        effect.settings.duration = -1;
        effect.settings.speed = 60;
        effect.settings.angleVariance = 180;
        effect.settings.startSize = effect.settings.endSize = 12;
        effect.settings.endSpin = 90;
        effect.settings.startColor = {1, 1, 1, 1};
        // 200 effects of 50 particles make the 10,000 points of the flat loop, so the ratio
        // compares equal numbers.
        for (int i = 0; i < count / 50; ++i) {
            auto* system = autoreleased(new ParticleSystemQuad());
            system->initWithEffect(effect);
            system->setTexture(Texture::white());
            system->setPosition(300, 400);
            screen.root->addChild(system);
        }
        row("10,000 particles in 200 effects", measure([&] { screen.frame(); }), flat);
    }
    {
        Screen screen;
        auto* atlas = SkeletonAtlas::load("Soldier/ico107200.atlas");
        CCSafeObject<SkeletonData> data = SkeletonData::load("Spine/Soldier/ico107200.json", atlas);
        // If the skeleton can't be loaded, no soldier is added and the row shows an empty screen.
        for (int i = 0; data && i < 100; ++i) {
            auto* soldier = SkeletonNode::create(data);
            soldier->setAnimation(0, "walk", true);
            screen.root->addChild(soldier);
        }
        row("100 walking soldiers", measure([&] { screen.frame(); }), flat);
        fmt::print("    {} pictures in {} calls\n", screen.renderer.vertexCount() / 4, screen.renderer.drawCalls());
    }
    {
        std::string tiles;
        for (int i = 0; i < 200 * 200; ++i) tiles += i ? ",1" : "1";
        TMXMapInfo* map = TMXMapInfo::parse(
            fmt::format(R"(<map orientation="isometric" width="200" height="200" tilewidth="256" tileheight="128"><tileset firstgid="1"/>
            <layer name="ground" width="200" height="200"><data encoding="csv">{}</data></layer></map>)",
                        tiles),
            "ground");
        Screen screen;
        std::vector<VQTMXLayer*> layers;
        for (int i = 0; i < 4; ++i) {
            layers.push_back(VQTMXLayer::create(map, map->layers[0], -1));
            screen.root->addChild(layers.back());
        }
        float step = 0;
        row("the ground moves by a tile, 4 layers of 592",
            measure([&] {
                for (VQTMXLayer* layer : layers) layer->setupTilesByCoordinate({step, 100}, {});
                // Each call moves on by a tile, the untimed ones too: with 20 and 200 calls step
                // ends at 220.
                step += 1;
                screen.frame();
            }),
            flat);
        // The first call fills a layer with 592 tiles and is no move, so both are taken off: with
        // step at 220 the rest is divided by 219.
        fmt::print("    {} tiles of a layer are read at each move\n", (layers[0]->tilesRead() - 592) / size_t(step - 1));
        row("the same ground at rest", measure([&] { screen.frame(); }), flat);
    }
}
