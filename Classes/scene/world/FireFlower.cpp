/*
 * Sends up rockets from three to five launchers, set at random on three spots, so that several may
 * share one. A launcher then runs by itself: a rising spark, five bursts after 0.2 seconds, and a
 * pause before it launches again. The launchers take no end until updateTimes hands them a limit.
 */
#include "FireFlower.h"
#include "Ext/GUI/ParticleController.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"

namespace {
class FireFlowerNode : public Node {
public:
    bool init() override {
        launch();
        return true;
    }
    void updateTimes(int launches) { m_limit += launches; }

private:
    void spark(const std::string& suffix, float height) {
        if (Node* particle =
                ParticleController::createParticleInPool(fmt::format("yanhua{}_{}", m_kind, suffix), {0, height}, 0, nullptr, true))
            addChild(particle);
    }
    void launch() {
        ++m_launches;
        spark("a", 64);
        runAction(callAfter(0.2f, [this] { playFireFlower(); }));
    }
    void playFireFlower() {
        const float height = 256 + randomInt(-30, 49);
        for (int i = 1; i <= 5; ++i) spark(std::to_string(i), height);
        // A negative limit means no end. The test comes after the bursts, so a rocket that is
        // already up still bursts when the limit is reached.
        if (m_limit >= 0 && m_launches >= m_limit) return;
        runAction(callAfter(1 + 0.3f * random11(), [this] { launch(); }));
    }

    int m_kind = randomInt(1, 2), m_launches = 0, m_limit = -1;
};
}

bool FireFlower::init() {
    constexpr Vec2 places[] = {{0, 0}, {-100, -50}, {100, -50}};
    for (int count = randomInt(3, 5); count > 0; --count) {
        Node* launcher = createNode<FireFlowerNode>();
        launcher->setPosition(places[randomInt(0, 2)]);
        addChild(launcher);
    }
    return true;
}

void FireFlower::updateTimes(int seconds) {
    if (seconds <= 0) return;
    for (Node* child : getChildren())
        if (auto* launcher = dynamic_cast<FireFlowerNode*>(child)) launcher->updateTimes(seconds);
}
