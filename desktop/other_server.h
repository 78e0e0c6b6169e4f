#pragma once
// A server may send the player on to another one. There a game of its own begins, in a new program: it gets nothing of the first one, and
// the first one hears nothing of it. The player decides whether he goes.
#include <string>

void provideOtherServers();
const std::string& nextServer();   // "HOST:PORT" where he goes on as soon as this game has ended; "": nowhere
int joinNextServer(char** words);  // begins the program anew, with the same options; returns only if it can't
