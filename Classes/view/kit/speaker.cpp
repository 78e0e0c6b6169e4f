#include "speaker.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/VQSkeleton.h"
#include "engine/scene/sprite.h"
#include "records/data.h"

Node* ownFigure() {
    const std::string& picture = data().playerInfo->pic;
    return data().checkSpecialHeroPic(picture) ? CCCommonUtils::getPlayerSpine(picture == "g026" ? picture : "g044") : nullptr;
}

void addPerson(Node* place, const std::string& picture) {
    Sprite* person = CCLoadSprite::createSprite(picture + ".png");
    person->setAnchorPoint({0.5f, 0});
    place->addChild(person);
}

// She looks like those among whom the game is sold.
static std::string figureOfRegion(const std::string& figure) {
    if (figure != "guide_woman") return figure;
    if (data().isCafebazaar()) return "guide_archer";
    return CCCommonUtils::checkIsOpenByKey("guidebyconuntry") ? "guide_new_woman" : figure;
}

void addSpeaker(Node* place, const std::string& figure, const std::string& spine) {
    if (figure == "1") {
        Node* own = ownFigure();
        if (!own) return;
        own->setScale(0.82f);
        own->setPosition(own->getPosition() + Vec2(0, 275));
        place->addChild(own);
    } else if (figure == "2") {
        Node* person = CCCommonUtils::getFigureSpine(spine);
        if (spine == "guide_allie") person->setScale(1.2f);
        place->addChild(person);
    } else addPerson(place, figureOfRegion(figure));
}
