#pragma once
// Stands in for all outside accounts: the social network, and the platforms' sign-ins. Nobody real signs in, only test people.
#include <functional>
#include <span>
#include <string>

struct AccountKind;

struct TestPerson {
    const char* name;
    const char* number;  // the same in all networks; the id is "fb70001", "gp70001"...
    const char* mail;
};
std::span<const TestPerson> testPeople();
const TestPerson* signedInPerson(const std::string& network);  // a name of AccountKind; null: nobody is
std::string idIn(const std::string& network, const TestPerson& person);
// Proves to the joined server, and to no other, that he has signed in and knows his word. "": nobody answers there.
void makeToken(const AccountKind& kind, const TestPerson& person, std::function<void(const std::string&)> then);

void provideSignIn(bool asksPlayer);
// For the next sign-in: a test person's name or the beginning of it, "cancel", "fail", or "ask", as in a window. False: none of that name.
bool setNextSignIn(const std::string& answer);
