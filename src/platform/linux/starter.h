#pragma once

// What the starter (main/starter.cpp) and the program tell each other. Both meet older and newer ones of the
// other, so this never changes.
namespace tallowick {

// The file that players start: the program lies in a folder beside it.
constexpr const char* starterVariable = "TALLOWICK_STARTER";

// The number of an open socket that hears one byte of the program, a StartReport, or its end.
constexpr const char* reportVariable = "TALLOWICK_REPORT";

}  // namespace tallowick
