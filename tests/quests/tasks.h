#pragma once
// What stories of the chapters' tasks share.
#include "desktop/screen_names.h"
#include "records/quests/QuestInfo.h"
#include "tests/cityPlay.h"

inline int levelOf(int type) {  // of the highest such building; 0: there is none
    const FunBuildInfo* highest = buildings().getFunbuildById(buildings().getMaxLvBuildByType(type));
    return highest ? highest->level : 0;
}

// In the task's row of the chapter's window, which is open.
inline void tapGoButton(Game& game, const QuestInfo& task) {
    for (Node* button : findNodes("m_btnGoBuy")) {
        Node *row = button, *name = nullptr;
        while (row && !(name = row->findByName("m_introLabel"))) row = row->getParent();
        if (!row || textOf(name) != task.getName()) continue;
        game.tapOn(button);
        return game.wait(2);
    }
    FAIL("no row for ", task.getName());
}
