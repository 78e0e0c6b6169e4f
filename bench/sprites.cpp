// A frame of moving, turning sprites that are nodes, beside a loop over one buffer that does the same work; and transforms of a tree
// beside a loop over flat arrays. Main thread, no GL.
#include "engine/gfx/renderer.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/sprite.h"
#include "measure.h"
#include <cstdio>

namespace {
// Takes the finished draw list and paints nothing. The empty asm claims to read the vertices and
// to touch memory, so the compiler must really have written them and can't drop the work that is
// being timed.
struct Silent : DrawBackend {
    void execute(DrawList& list, Size) override { asm volatile("" : : "g"(list.vertices.data()) : "memory"); }
};

// A sheet of 256 with cells of 32 has 8 cells a side, which is why makeFlyers wraps its columns
// and rows at 8.
constexpr float kWidth = 640, kHeight = 1136, kCell = 32, kSheet = 256;
struct Flyer {
    float x, y, dx, dy, angle, spin, u, v;
    // One step of flight, shared by both contestants. A flyer turns back only once it is past an
    // edge, so it may be outside for a step. The angle is wrapped at the upper end alone because
    // spin is never negative: 3.10 with a spin of 0.08 becomes 3.18 - 2 pi, about -3.10.
    void move() {
        x += dx;
        y += dy;
        angle = angle + spin < kPi ? angle + spin : angle + spin - 2 * kPi;
        if (x < 0 || x > kWidth) dx = -dx;
        if (y < 0 || y > kHeight) dy = -dy;
    }
};
// Everything follows from the index, so each run flies the same course. Flyer 10 starts at (370,
// 1010), moves by (0, -2) a step and shows the cell at (64, 32).
std::vector<Flyer> makeFlyers(int count) {
    std::vector<Flyer> flyers;
    for (int i = 0; i < count; ++i)
        flyers.push_back({float(i * 37 % 640),
                          float(i * 101 % 1136),
                          float(i % 7 - 3),
                          float(i % 5 - 2),
                          0.1f * float(i % 31),
                          0.01f * float(i % 9),
                          float(i % 8) * kCell,
                          float(i / 8 % 8) * kCell});
    return flyers;
}

// Races one loop that writes vertices against sprites in a scene, then draws the same scene with
// nothing changed. Both sides start from equal flyers but move their own copy, so neither disturbs
// the other.
void benchSprites(int count) {
    std::vector<Flyer> byHand = makeFlyers(count), asNodes = byHand;
    std::vector<Vertex> buffer;
    auto loop = [&] {
        // Allocates in the first round only; afterwards the size is already right.
        buffer.resize(byHand.size() * 4);
        Vertex* out = buffer.data();
        for (Flyer& flyer : byHand) {
            flyer.move();
            // Half the cell's side, turned. At angle 0, c is 16 and s is 0, so the corners lie 16
            // left, right, below and above the centre. The lower corners take the larger v,
            // because y grows upwards here and v downwards.
            float c = std::cos(flyer.angle) * kCell / 2, s = std::sin(flyer.angle) * kCell / 2;
            float left = flyer.u / kSheet, top = flyer.v / kSheet, right = left + kCell / kSheet, low = top + kCell / kSheet;
            *out++ = {flyer.x - c + s, flyer.y - s - c, left, low, ~0u};
            *out++ = {flyer.x + c + s, flyer.y + s - c, right, low, ~0u};
            *out++ = {flyer.x - c - s, flyer.y - s + c, left, top, ~0u};
            *out++ = {flyer.x + c - s, flyer.y + s + c, right, top, ~0u};
        }
        // Keeps the compiler from dropping vertices that nobody reads.
        asm volatile("" : : "g"(buffer.data()) : "memory");
    };

    Director* director = Director::getInstance();
    auto pixels =
        std::make_shared<Pixels>(Pixels{int(kSheet), int(kSheet), Pixels::rgba, decltype(Pixels::bytes)(size_t(kSheet * kSheet * 4), 255)});
    CCSafeObject<Texture> sheet = Texture::create(pixels);
    Scene* scene = Scene::create();
    director->runWithScene(scene);
    std::vector<Sprite*> sprites;
    for (const Flyer& flyer : asNodes) {
        sprites.push_back(Sprite::createWithTexture(sheet, {flyer.u, flyer.v, kCell, kCell}));
        scene->addChild(sprites.back());
    }
    // From here the scene alone keeps the sprites alive; the vector holds bare pointers. Draining
    // now also keeps the objects of the set-up out of the timed rounds.
    AutoreleasePool::current().drain();
    auto nodes = [&] {
        for (size_t i = 0; i < sprites.size(); ++i) {
            // The nodes pay for the same movement as the loop, so the difference between the two
            // is that of nodes and drawing.
            asNodes[i].move();
            sprites[i]->setPosition(asNodes[i].x, asNodes[i].y);
            sprites[i]->setRotation(toDegrees(asNodes[i].angle));
        }
        director->drawScene();
    };
    auto still = [&] { director->drawScene(); };
    auto times = compare(loop, nodes, still);
    std::printf("sprites %5d: by hand %.3f ms, nodes %.3f ms (%.1f times), nodes at rest %.3f ms\n",
                count,
                times[0],
                times[1],
                times[1] / times[0],
                times[2]);
    director->runWithScene(nullptr);
}

// 100 nodes with 9 children with 10 each.
void benchTree() {
    // 100 at the top, 900 under them and 9,000 under those make 10,000.
    constexpr int top = 100, middle = 900, count = 10000;
    struct Flat {
        Affine local, world;
        int parent;
        float angle;
    };
    std::vector<Flat> flat(count);
    Director* director = Director::getInstance();
    Scene* scene = Scene::create();
    director->runWithScene(scene);
    std::vector<Node*> nodes;
    auto placeOf = [](int i) { return Vec2(float(i % 640), float(i % 852)); };
    for (int i = 0; i < count; ++i) {
        // Nodes 100 to 108 hang under 0, node 109 under 1; nodes 1000 to 1009 hang under 100, and
        // 9999 under 999. A parent's index is always smaller than its child's: nodes[parent] must
        // exist when the child is added, and the flat loop needs the parent's world transform
        // before the child's.
        flat[i].parent = i < top ? -1 : i < top + middle ? (i - top) / 9 : top + (i - top - middle) / 10;
        flat[i].angle = 0.01f * float(i);
        Node* node = Node::create();
        node->setPosition(placeOf(i));
        node->setRotation(float(i));
        (flat[i].parent < 0 ? scene : nodes[size_t(flat[i].parent)])->addChild(node);
        nodes.push_back(node);
    }
    AutoreleasePool::current().drain();
    // First only the top 100 turn, which still moves all that hangs under them; then every node
    // turns by itself.
    for (int turning : {top, count}) {
        auto loop = [&] {
            for (int i = 0; i < count; ++i) {
                Flat& node = flat[size_t(i)];
                if (i < turning) {
                    node.angle += 0.01f;
                    float c = std::cos(node.angle), s = std::sin(node.angle);
                    Vec2 place = placeOf(i);
                    node.local = {c, s, -s, c, place.x, place.y};
                }
                // Worked out for every entry in each round, whether it turned or not: the flat
                // loop has no notion of what has changed.
                node.world = node.parent < 0 ? node.local : flat[size_t(node.parent)].world * node.local;
            }
            asm volatile("" : : "g"(flat.data()) : "memory");
        };
        float angle = 0;
        auto tree = [&] {
            // One degree more each round, so that no round hands a node the rotation it had in the
            // round before.
            angle += 1;
            for (int i = 0; i < turning; ++i) nodes[size_t(i)]->setRotation(angle + float(i));
            director->drawScene();
        };
        auto times = compare(loop, tree);
        std::printf(
            "tree, %5d of 10000 turn: flat loop %.3f ms, nodes %.3f ms (%.1f times)\n", turning, times[0], times[1], times[1] / times[0]);
    }
    double idle = compare([&] { director->drawScene(); })[0];
    std::printf("tree at rest: %.3f ms\n", idle);
    director->runWithScene(nullptr);
}
}

int main() {
    Director* director = Director::getInstance();
    director->setFrameSize({kWidth, kHeight});
    // Set before the first scene runs, so that every drawScene below ends in Silent.
    director->setBackend(std::make_unique<Silent>());
    for (int count : {1000, 5000, 20000}) benchSprites(count);
    benchTree();
}
