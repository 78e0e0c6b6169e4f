#pragma once
#include "engine/fwd.h"

struct SceneRequest;

Node* makeComic(const SceneRequest&);
Node* makeHelicopterScene(const SceneRequest&);
