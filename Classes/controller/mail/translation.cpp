#include "translation.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalTextController.h"
#include "commands/mail/MailCommands.h"
#include "controller/core/GameController.h"
#include "engine/base/weak.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "records/data.h"
#include "records/mail/notices.h"

static std::string gameLanguage() { return LocalTextController::shared()->getLanguageFileName(); }

bool isOwnLanguage(const std::string& code) {
    return code.empty() || code == gameLanguage() || (code.starts_with("zh") && gameLanguage().starts_with("zh"));
}

static std::string translationForm(const TranslationOrder& order) {
    const std::string from = translationLanguage(order.from), to = translationLanguage(gameLanguage());
    const std::string time = std::to_string(data().getTimeStamp() / 1000);
    service::Query fields = {{"sc", order.text}, {"sf", from}, {"tf", to}, {"ch", order.channel}, {"t", time}};
    fields.insert(fields.end(), order.more.begin(), order.more.end());
    std::string form;
    for (const auto& [name, value] : fields) form += fmt::format("{}={}&", name, percentEncoded(value));
    return form + "sig=" + translationSignature(from, to, time);
}

void translateText(const TranslationOrder& order, std::function<void(std::optional<Translation>)> done) {
    const std::string address = service::address("translationHost", "webPort");
    if (address.empty()) return done({});
    game().callJWApi("action=Google_Translate_TargetLang." + gameLanguage());
    auto* request = autoreleased(new HttpRequest());
    request->setUrl(address + "/v2/client.php");
    request->setRequestType(HttpRequest::Type::post);
    request->setRequestData(translationForm(order));
    // The form goes at once, however long it is.
    request->setHeaders({"Expect:"});
    request->setTag("mail_translate_request");
    request->options.timeout = 3;
    request->setResponseCallback([done = std::move(done)](HttpClient*, HttpResponse* response) {
        std::string fault;
        const Value reply = response && response->isSucceed() ? Value::parse(response->getText(), &fault) : Value();
        const Translation translation{reply["translateMsg"].asString(), reply["originalLang"].asString()};
        done(translation.text.empty() ? std::nullopt : std::optional(translation));
    });
    HttpClient::getInstance().send(request);
}

// --- of conversations

static void eachReceivedLine(const std::function<void(MailDialogInfo&)>& visit) {
    for (auto& [uid, mail] : mailState().mailMap)
        for (MailDialogInfo* line : mail->dialogs)
            if (!mail->isRoom() && !line->isOwn()) visit(*line);
}

void MailController::initTranslateMails() {
    if (!data().translationOn || std::exchange(m_translationsAsked, true)) return;
    std::string uids;
    eachReceivedLine([&](MailDialogInfo& line) { uids += (uids.empty() ? "" : ",") + line.uid; });
    if (!uids.empty()) (new MailDialogTranslateCommand(uids, gameLanguage()))->sendAndRelease();
}

void MailController::backInitTranslateMails(const Array* results) {
    std::map<std::string, Translation> byUid;
    for (size_t i = 0; results && i < results->count(); ++i)
        if (const Dictionary* entry = results->getDictionary(i); entry && entry->has("translationMsg") && entry->has("originalLang"))
            byUid[entry->getString("uid")] = {entry->getString("translationMsg"), entry->getString("originalLang")};
    eachReceivedLine([&](MailDialogInfo& line) {
        const auto found = byUid.find(line.uid);
        if (found == byUid.end()) return;
        line.translationMsg = found->second.text;
        line.originalLang = found->second.originalLang;
        line.showUntranslated = !data().mailTranslationOn || isOwnLanguage(line.originalLang) || line.translationMsg == line.contents;
    });
    postNotification(notice::conversationChanged);
}

void MailController::addLocalTranslate(MailDialogInfo* line) {
    if (!line || !line->translationMsg.empty() || std::ranges::any_of(m_toTranslate, [&](auto& each) { return each.get() == line; }))
        return;
    m_toTranslate.emplace_back(line);
    if (m_toTranslate.size() == 1) localTranslate();
}

void MailController::localTranslate() {
    const MailDialogInfo& first = *m_toTranslate.front();
    translateText({first.contents, first.originalLang}, [self = WeakObject<MailController>(this)](std::optional<Translation> result) {
        if (!self.get()) return;  // another player's by now
        const CCSafeObject<MailDialogInfo> line = self->m_toTranslate.front();
        self->m_toTranslate.pop_front();
        if (result) {
            line->translationMsg = result->text;
            line->originalLang = result->originalLang;
            line->showUntranslated = false;
            postNotification(notice::conversationChanged);
            postNotification(notice::roomMessageChanged, String::create("translate"));
        }
        if (!self->m_toTranslate.empty()) self->localTranslate();
    });
}
