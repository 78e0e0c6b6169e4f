#include "translation.h"
#include "engine/host/json.h"
#include "records/mail/mailTypes.h"

namespace server {

std::string languageOf(const std::string& text) {
    for (unsigned char first : text) {  // of a character in UTF-8
        if (first >= 0xe4 && first <= 0xe9) return "zh-Hans";
        if (first == 0xd0 || first == 0xd1) return "ru";
    }
    return "en";
}

std::string translated(const std::string& text, const std::string& language) { return "[" + translationLanguage(language) + "] " + text; }

std::optional<std::string> translationPage(std::map<std::string, std::string> form) {
    if (form["ch"] != "nimb" && form["ch"] != "vorny") return {};
    if (form["sig"] != translationSignature(form["sf"], form["tf"], form["t"])) return {};
    Value reply = Value::map();
    reply.set("translateMsg", translated(form["sc"], form["tf"]));
    reply.set("originalLang", form["sf"].empty() ? languageOf(form["sc"]) : form["sf"]);
    return reply.toJson();
}

}  // namespace server
