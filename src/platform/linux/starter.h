#pragma once

// What the starter (main/starter.cpp) and the program tell each other. Both meet older and newer ones of the
// other, so this never changes.
namespace tallowick {

// The file that players start: the program lies in a folder beside it.
constexpr const char* starterVariable = "TALLOWICK_STARTER";

// The number of an open socket that hears one byte of the program, a StartReport, or its end. Starters that
// know StartReport::closed add the word below. The first ones do not: after that report they would start the
// same update for ever, even if it stays blank.
constexpr const char* reportVariable = "TALLOWICK_REPORT";
constexpr const char* knowsClosed = " closed";

}  // namespace tallowick
