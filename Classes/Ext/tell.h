#pragma once
// A word to the player: by a text's key and what it is filled with, or as a ready text.
//
//     toast("190972");                         a line that goes by itself
//     tell("104917", level, building.name);    a box with OK; a tutorial that leads the player isn't interrupted
//
// What he must read even then, such as why a step's own button did nothing, is told by `YesNoDialog::showYesDialog`.
#include "Ext/utils/textUtils.h"

void tellText(const std::string& text);
void toastText(const std::string& text);
template <class... Args> void tell(const std::string& key, const Args&... arguments) { tellText(lang(key, arguments...)); }
template <class... Args> void toast(const std::string& key, const Args&... arguments) { toastText(lang(key, arguments...)); }
