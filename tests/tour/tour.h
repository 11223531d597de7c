#pragma once
#include "tests/tour/album.h"

struct SecUsuML;

// Each tour plays a scripted user through real windows and leaves pictures. It answers the program's exit code.

/** The first start of a shop, its sign-in and the portal. */
int portalTour(Album& album);
/** Within the day in the main program: a register is opened, takes a cash sale, is closed and deposited. */
void showCashRegister(Album& album);
/** Within the same day: a sale on credit, the account that it opens, a part payment and its receipt. */
void showReceivables(Album& album);
/** After the first sale: a list is chosen in the menu "Reportes", asked for its days and looked at. */
void showReports(Album& album);
/** After the day's sales: a bookkeeper sets the accounts and posts them. */
void showPosting(Album& album);
/** Part of that day: a can of paint comes back, partly for cash and partly as an advance. */
void returnTour(Album& album);
/** The sales book of that day, from the menu and as a spreadsheet. */
void showTaxBooks(Album& album);
/** A day in the main program. It asks for no password, so it refuses data that any password protects. */
int shopTour(Album& album);
/** The company and the station window, in the shop that shopTour has opened. */
void configurationTour(Album& album);
/** Part of that day: the owner lays out the buttons of a café, and sells at both tills. */
void tillTour(const SecUsuML& boss, Album& album);
/** The shop is made a clinic and a gym for a while: a payer is invoiced for a patient, and a product is charged. */
void editionsTour(const SecUsuML& boss, Album& album);
