#pragma once
// Stands in for the phone's browser: a page is fetched, and its bare text is shown where the page would be. That of a payment is fetched
// only after the test billing's question was answered with Buy.

void provideWebPages();
