#pragma once
// Who speaks in a story.
#include "engine/fwd.h"
#include <string>

Node* ownFigure();  // the player's; null: his portrait has none
void addPerson(Node* place, const std::string& picture);
// figure: 1 is the player himself, 2 the skeleton `spine`, anything else a picture.
// The paper of a `speech`, its first plate, becomes as high as the words.
void fitSpeech(Node* box, const std::string& words);
void addSpeaker(Node* place, const std::string& figure, const std::string& spine);
