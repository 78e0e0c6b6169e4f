// How this feature plugs in: its pushes, windows, and what others ask of it.
#include "account.h"
#include "controller/Features.h"
#include "controller/account/UploadImageController.h"
#include <vector>

// Hands the account's pushes, windows and logout step to the feature registry and adds the
// veterans' icon. The tables are defined beside their windows and only declared here, so a new one
// needs both a declaration and a place in registerAccount().
extern const PushRow mailAccountPush, mergerPush;
extern const std::vector<WindowRow> feedbackWindowRows, languageWindowRows, linkWindowRows, mailAccountWindowRows, namingWindowRows,
    noticeWindowRows, portraitWindowRows, serverWindowRows, settingWindowRows, veteranWindowRows;
void addVeteranIcon();

void registerAccount() {
    static constexpr LogoutRow logout[] = {{50, UploadImageController::purge}};
    // Each push is a single row, so a span of length 1 passes it as a table.
    for (const PushRow* push : {&mailAccountPush, &mergerPush}) features::add(std::span(push, 1));
    // The list holds addresses, so the tables aren't copied into it.
    for (const auto* rows : {&feedbackWindowRows,
                             &languageWindowRows,
                             &linkWindowRows,
                             &mailAccountWindowRows,
                             &namingWindowRows,
                             &noticeWindowRows,
                             &portraitWindowRows,
                             &serverWindowRows,
                             &settingWindowRows,
                             &veteranWindowRows})
        features::add(*rows);
    features::add(logout);
    addVeteranIcon();
}
