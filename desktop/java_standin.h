#pragma once
// Stands in for the app's Java part: answers what the game asks of a device, and lists in the log what would have been done or sent.
// Nothing leaves this machine.
void provideJavaPart();
void setNextPhoto(const std::string& file);  // what the next visit to the album brings; "": nothing
