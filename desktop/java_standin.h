#pragma once
// Stands in for the app's Java part: answers what the game asks of a device, and lists in the log what would have been done or sent.
// Nothing leaves this machine.
void provideJavaPart();
