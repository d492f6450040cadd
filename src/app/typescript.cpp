/*
 * Writes the text of the declarations. The type of each member is worked out while its line is
 * written.
 */
#include "typescript.h"

namespace tallowick {

std::string TypeScript::enumeration(const std::string& name, std::span<const std::string_view> texts) {
    std::string choices;
    for (const auto text : texts) choices += " | \"" + std::string(text) + '"';
    // Each choice is added with " | " before it, so the first two characters are cut off here.
    // There must be at least one choice, because substr throws on an empty text.
    return "export type " + name + " =" + choices.substr(2) + ";\n";
}

std::string TypeScript::interface(const std::string& name, std::span<const Member> members) {
    std::string lines;
    for (const auto& member : members) {
        const auto mark = member.words & left_out ? "?: " : ": ";
        lines += "  " + std::string(member.name) + mark + (this->*member.type)() + ";\n";
    }
    return "export interface " + name + " {\n" + lines + "}\n";
}

}  // namespace tallowick
