/*
 * Puts flames around a node and takes them away, with no list of what burns: a holder in the
 * parent, named after the node, is the whole state.
 */
#include "fireBorder.h"
#include "ParticleController.h"

// Siblings need different names, and a node must keep its name while it burns, or the lookup
// misses its holder.
static std::string fireName(Node* node) { return "fire around " + node->getName(); }

bool hasFireBorder(Node* node) { return node->getParent() && node->getParent()->getChildByName(fireName(node)); }

void fireBorder(Node* node, bool lit) {
    Node* parent = node->getParent();
    if (!parent || lit == hasFireBorder(node)) return;
    if (!lit) return parent->getChildByName(fireName(node))->removeFromParent();

    Node* fire = Node::create();
    fire->setName(fireName(node));
    parent->addChild(fire, 1);
    // In the parent's coordinates, like the holder, and read once: flames don't follow a node that
    // moves later.
    const Rect box = node->boundingBox();
    auto burn = [fire](const char* name, Vec2 place, Vec2 spread) {
        SelfParticle* flames = ParticleController::createParticle(name);
        if (!flames) return;  // effects are switched off
        flames->setPosition(place);
        flames->setPosVar(spread);
        fire->addChild(flames);
    };
    for (const char* name : {"ShowFire_1", "ShowFire_2", "ShowFire_3"})
        for (float y : {box.getMinY(), box.getMaxY()}) burn(name, {box.getMidX(), y - 3}, {box.size.width / 2, 0});
    for (const char* name : {"ShowFireUp_1", "ShowFireUp_2"})
        for (float x : {box.getMinX(), box.getMaxX()}) burn(name, {x, box.getMidY()}, {0, box.size.height / 2});
}
