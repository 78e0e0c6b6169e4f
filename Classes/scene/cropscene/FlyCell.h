#pragma once
// An icon that flies from where something was earned to its counter on the HUD. Points count from the window's upper left corner.
#include "engine/scene/sprite.h"

class FlyCell : public Node {
public:
    // Its sprite goes into `parent` and shows the frames `name`_1.png and so on; the icon of `type` bounces when it lands.
    static FlyCell* create(Vec2 from, Vec2 to, int type, const std::string& name, int frames, Node* parent, float delay);
    void onFlyCellDelete();

private:
    CCSafeObject<Sprite> m_sprite;
    int m_type = 0;
};

// `count` icons, one after the other, with their sound: 0 wood, 1 stone, 2 iron, 3 food, 5 gold, 15 a box, 22 chips. Nothing without
// a HUD. With `spread` they start in turn from three points, that far apart. They fly below windows, or in the layer of one.
void flyIcons(Vec2 from, int resource, int count, float spacing = 0.2f, float spread = 0, Node* layer = nullptr);
