#include "speaker.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/VQSkeleton.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/sprite.h"
#include "engine/text/label.h"
#include "records/data.h"

Node* ownFigure() {
    const std::string& picture = player().pic;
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

void fitSpeech(Node* box, const std::string& words) {
    constexpr float kWidth = 544, kAround = 42, kLeast = 96;
    Scale9Sprite* paper = nullptr;
    const Label* text = nullptr;
    for (Node* child : box->getChildren()) {
        if (!paper) paper = dynamic_cast<Scale9Sprite*>(child);
        if (!text) text = dynamic_cast<const Label*>(child);
    }
    if (!paper || !text) return;
    const float needed = Label::measure(words, text->getBMFontFilePath(), text->getFontSize(), kWidth).height + kAround;
    paper->setContentSize({paper->getContentSize().width, std::max(needed, kLeast)});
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
