#pragma once
// Stands in for the network client of the app's Java part: TCP for both of its connections. The game's own client does the work unless the
// local setting "snc" is false.
void provideJavaNetwork();
