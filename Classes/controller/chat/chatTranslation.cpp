// Lines that came without a translation get one when the player asks, one after the other.
#include "ChatController.h"
#include "ChatServiceNative.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/chat/ChatCommands.h"
#include "controller/mail/translation.h"
#include "engine/base/weak.h"
#include "engine/host/settings.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/mail/mailTypes.h"

bool ChatController::isTranslating(const ChatInfo* line) const {
    return std::ranges::any_of(m_toTranslate, [&](auto& each) { return each.get() == line; });
}

void ChatController::addLocalTranslate(ChatInfo* line) {
    if (!line || !line->translationMsg.empty() || isTranslating(line)) return;
    m_toTranslate.emplace_back(line);
    if (m_toTranslate.size() == 1) localTranslate();
}

void ChatController::localTranslate() {
    const ChatInfo& first = *m_toTranslate.front();
    const TranslationOrder order{
        .text = first.msg,
        .from = first.originalLang,
        .channel = "vorny",
        .more = {{"ui", fmt::format("{},{},{}", player().uid, player().serverId, data().gaid)}, {"scene", "alliance"}}};
    translateText(order, [self = WeakObject<ChatController>(this)](std::optional<Translation> result) {
        if (!self.get()) return;  // another player()'s by now
        const CCSafeObject<ChatInfo> line = self->m_toTranslate.front();
        self->m_toTranslate.pop_front();
        if (result) {
            line->translationMsg = result->text;
            line->originalLang = result->originalLang;
            line->showsSource = false;
        }
        postNotification(notice::chatChanged);
        if (!self->m_toTranslate.empty()) self->localTranslate();
    });
}

void ChatController::translateOptimize(Text method, Text originalLang, Text userLang, Text msg, Text translationMsg) {
    (new TranslateOptimizeCommand(method, originalLang, userLang, msg, translationMsg))->sendAndRelease();
}

// --- languages that the player reads by himself

static std::string settingFor(const std::string& language) { return "LanguageTranslation.set." + language; }

bool ChatController::mayTranslate(Text lang) {
    return data().translationOn && !isOwnLanguage(translationLanguage(lang)) &&
           UserDefault::getInstance().getStringForKey(settingFor(lang)).empty();
}

bool ChatController::showsTranslation(const ChatInfo& line) {
    return !line.translationMsg.empty() && !line.isOwn() && !line.showsSource.value_or(!mayTranslate(line.originalLang));
}

void ChatController::setDisableTranslateLang() {
    constexpr const char* languages[] = {"en", "zh-Hans", "zh-Hant", "es", "fr", "pt", "de", "ru", "ko", "it", "da",
                                         "el", "fi",      "ja",      "nl", "pl", "sv", "th", "tr", "vi", "ms"};
    std::string excluded;
    for (const std::string language : languages) {
        if (UserDefault::getInstance().getStringForKey(settingFor(language)).empty()) continue;
        excluded += (excluded.empty() ? "" : "|") + (language == "zh-Hans" ? "zh-CN" : language == "zh-Hant" ? "zh-TW" : language);
    }
    ChatServiceNative::setDisableLang(excluded);
}
