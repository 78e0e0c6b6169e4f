#pragma once
// Phone or tablet, language and flags.
#include <string>

namespace CCCommonUtils {
bool isAdriodPad();       // seven inches and more
bool isPad();             // a tablet, and layouts for them are switched on
float getPadNodeRatio();  // what dialogs are scaled by

std::string getLanguage();                                    // as the player chose it, else the device's
std::string getLanguageFNByLocalSN(const std::string& code);  // a language's name, to show
std::string getLanguageId(const std::string& code);           // the key of that name; servers know languages by it

// Which flag a country code shows depends on where the player registered.
bool checkTaiWanFlag();  // "TW" shows the flag of "CN"
std::string changeChinaFlag(const std::string& code);
std::string changeHKToChinaFlag(const std::string& code);
std::string getCountryIconByName(const std::string& code);  // the flag's picture
bool isShowFlagForChinese();                                // false: the server hides flags from readers of Chinese

bool accountNeedBind();  // neither an outside account nor an e-mail address leads back to the game
void onUploadPhoto(const std::string& uid, int a, int b);

// --- for features to come; nobody uses these yet
inline float getViewRatio() { return 1; }
inline bool isIosAndroidPad() { return false; }
}
