#pragma once
// The account's windows, as other features open them.
#include <string>
#include <vector>

class PopupBaseView;

PopupBaseView* openRenaming();                            // of the player; it takes an item, or gold for one
PopupBaseView* openRenaming(const std::string& heroKey);  // of a hero in the hero table: his owner's uid and his id

PopupBaseView* openSettings();
PopupBaseView* openAccount();   // which outside accounts lead to this game, and the ways to another one
PopupBaseView* openQuitGame();  // for who would lose his game with his phone
void remindToLink();            // once a day, from level 20 on
void askToLink(int mainLevel);  // in China, once he has reached a certain one
PopupBaseView* openLanguages();
PopupBaseView* openFlags();
PopupBaseView* openSuggestions();
PopupBaseView* openPortraitChoice();
PopupBaseView* openVeteranImport();

// --- before the game
void showBan(const std::string& reason);         // "4;END;LEVEL;NAME", as the login was refused
void showAnnouncement(const std::string& text);  // "TITLE|TEXT"
void showTerms(const std::vector<std::string>& service, const std::vector<std::string>& privacy);
