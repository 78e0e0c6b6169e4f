#pragma once
// Who speaks in a story.
#include "engine/fwd.h"
#include <string>

Node* ownFigure();  // the player's; null: his portrait has none
void addPerson(Node* place, const std::string& picture);
// figure: 1 is the player himself, 2 the skeleton `spine`, anything else a picture.
void addSpeaker(Node* place, const std::string& figure, const std::string& spine);
