// Prints ui/src/bridge/records.ts, the interface's types for the core's records, events and commands.
#include <cctype>
#include <iostream>
#include <map>
#include <span>

#include "commands.h"
#include "consumables.h"
#include "flavors.h"
#include "game_facts.h"
#include "installation.h"
#include "pack_flavors.h"

using namespace tallowick;

namespace {

// Functions below recognise a type that can be null by this exact ending, so it must be added in
// the same form everywhere.
constexpr std::string_view orNull = " | null";

// The types by name. If a type needs others, these are declared as well.
std::map<std::string_view, std::string> declarations;

// Needed ahead of its definition because declare and type_of call each other for nested records.
std::string type_of(const Shape& shape);

// Each text is added with " | " before it, and substr(2) drops the first bar but keeps a space: a
// and b give = "a" | "b". There must be at least one text, as substr throws on an empty string.
std::string declare_choice(const std::string& name, std::span<const std::string_view> texts) {
    std::string choices;
    for (const auto text : texts) choices += " | \"" + std::string(text) + '"';
    return "export type " + name + " =" + choices.substr(2) + ";\n";
}

std::string declare(const Shape& shape) {
    const std::string name(shape.name);
    // The empty entry is made before the members are visited, so a record that leads back to
    // itself finds its name and stops there. The map keeps views, so the names of shapes must
    // outlive it.
    if (!declarations.try_emplace(shape.name).second) return name;  // a record may contain itself
    std::string text;
    if (shape.kind == Shape::choice) {
        declarations[shape.name] = declare_choice(name, shape.texts);
    } else {
        for (const auto& [key, words, value] : shape.members) {
            text += "  " + std::string(key) + (words & left_out ? "?: " : ": ") + type_of(*value) + ";\n";
        }
        declarations[shape.name] = "export interface " + name + " {\n" + text + "}\n";
    }
    return name;
}

// Besides returning the TypeScript type, this adds the declarations of the choices and records it
// meets, so it must run for a type before the declarations are printed.
std::string type_of(const Shape& shape) {
    const auto inner = shape.inner ? type_of(*shape.inner) : "";
    switch (shape.kind) {
        case Shape::anything:
            return "unknown";
        case Shape::nothing:
            return "null";
        case Shape::truth:
            return "boolean";
        case Shape::number:
            return "number";
        case Shape::text:
            return "string";
        case Shape::optional:
            return inner + std::string(orNull);
        case Shape::list:
            // The brackets matter: string | null[] would mean a string or a list of nulls, whereas
            // (string | null)[] is a list whose items may be null.
            return inner.ends_with(orNull) ? "(" + inner + ")[]" : inner + "[]";
        case Shape::map:
            return "Record<string, " + inner + ">";
        case Shape::choice:
        case Shape::record:
            return declare(shape);
    }
    return "unknown";
}

// A record that is used for a command's arguments. Optional fields may be missing or null.
std::string declare_arguments(const Shape& shape) {
    const std::string name(shape.name);
    std::string text;
    for (const auto& [key, words, value] : shape.members) {
        // An optional number and a number with or_default both become "key?: number | null". For
        // the first, type_of has already added the null, so it is added below just for the second.
        const bool isOptional = value->kind == Shape::optional;
        const bool mayBeMissing = isOptional || (words & or_default) != 0;
        text += "  " + std::string(key) + (mayBeMissing ? "?: " : ": ") + type_of(*value) +
                (mayBeMissing && !isOptional ? std::string(orNull) : "") + ";\n";
    }
    // This assignment replaces an entry that declare may have made for the same record, and
    // declare leaves existing entries alone. The form for arguments therefore wins in either
    // order.
    declarations[shape.name] = "export interface " + name + " {\n" + text + "}\n";
    return name;
}

// The interface's name for a command: "install_addon" becomes installAddon.
std::string camel_case(std::string_view name) {
    std::string camel;
    // The ++i takes the letter after the underscore in the same step, so it is not added a second
    // time in lower case.
    for (std::size_t i = 0; i != name.size(); ++i)
        camel += name[i] == '_' ? static_cast<char>(std::toupper(name[++i])) : name[i];
    return camel;
}

// One function for each command. Optional arguments at the end can be left out.
std::string function_of(const Command& command) {
    std::string parameters, arguments;
    bool mayEnd = true;
    // The shapes hold one entry per parameter and the result at the end, normally one more than
    // the keys. Two more means that a record without a key follows the others. Spreading it puts
    // its fields beside the keyed arguments.
    if (command.shapes.size() == command.keys.size() + 2) {
        parameters = "rest: " + declare_arguments(*command.shapes[command.keys.size()]);
        arguments = "...rest";
        // The record comes last and is required, so no parameter before it can be left out.
        mayEnd = false;
    }
    // Goes from the last key to the first, since a parameter may default to null only if all after
    // it do. With a and c nullable but b not, c gets "= null" and a does not. Testing before the
    // decrement ends the loop at zero without wrapping.
    for (std::size_t index = command.keys.size(); index-- > 0;) {
        const auto type = type_of(*command.shapes[index]);
        mayEnd = mayEnd && type.ends_with(orNull);
        const std::string key(command.keys[index]);
        // Taken before the key is added. Parameters and arguments fill up together, so one
        // separator serves both.
        const std::string separator = arguments.empty() ? "" : ", ";
        parameters = key + ": " + type + (mayEnd ? " = null" : "") + separator + parameters;
        arguments = key + separator + arguments;
    }
    // A command without arguments passes just its name to invoke, with no empty object.
    if (!arguments.empty()) arguments = ", { " + arguments + " }";
    const std::string name(command.name);
    return "  " + camel_case(name) + ": (" + parameters + ") =>\n    invoke<" +
           type_of(*command.shapes.back()) + ">(\"" + name + "\"" + arguments + "),\n";
}

std::string describe_failures() {
    return "/** Why something failed, see `kindOf`. */\n" +
           declare_choice("FailureKind", describe(Type<Failure::Kind>{}).texts) + "\n";
}

std::string describe_companion() {
    std::string folders;
    // The order of the folders is kept, as the text above them gives the first one a special role.
    for (const auto folder : companionFolders) folders += "  \"" + std::string(folder) + "\",\n";
    return "/** The folders of the companion, the add-on that runs in the game. The others need the first "
           "one. */\n"
           "export const companionFolders = [\n" +
           folders + "] as const;\n\n";
}

std::string describe_consumables() {
    std::string kinds;
    for (const auto kind : usualKinds) kinds += (kinds.empty() ? "\"" : ", \"") + std::string(kind) + '"';
    return "/** The kinds of consumables that raiders use for every fight. */\n"
           "export const usualKinds: readonly string[] = [" +
           kinds + "];\n\n";
}

// The calls to type_of here also declare the types they name. Flavor is merely written out as text
// below, so its declaration has to come from a record, event or command that uses it.
std::string describe_games() {
    std::string text =
        "/** What data/game/games.tsv tells of each game. */\n"
        "export const games: Readonly<Record<" +
        type_of(shape_of<Game>) + ", " + type_of(shape_of<GameFacts>) + ">> = {\n";
    // The game's text is written as a key without quotes, so it must be a valid property name in
    // TypeScript.
    for (const auto game : allGames)
        text += "  " + std::string(text_of(game)) + ": " + write_json(facts_of(game)) + ",\n";
    text +=
        "};\n\n"
        "/** What the interface needs to know of each client. Its game is the one that it has now. */\n"
        "export const flavorTraits = {\n";
    const auto flavors = describe(Type<Flavor>{}).texts;
    for (std::size_t place = 0; place != flavors.size(); ++place) {
        // The position in the list of texts is turned into the enum value, which requires the
        // texts to follow the enum's order, starting at 0 without gaps.
        const auto& traits = traits_of(Flavor(place));
        text += "  " + std::string(flavors[place]) + ": { game: " + write_json(traits.game) +
                ", label: " + write_json(traits.label) +
                ", warcraftLogsSite: " + write_json(traits.warcraftLogsSite) + " },\n";
    }
    text +=
        "} as const satisfies Record<Flavor, { game: Game | null; label: string; warcraftLogsSite: string "
        "}>;\n\n"
        "/** The games that a leveling pack can be for. The first word for a game is the usual one. */\n"
        "export const packFlavors: readonly " +
        type_of(shape_of<PackFlavor>) + "[] = [\n";
    for (const auto& flavor : packFlavors) text += "  " + write_json(flavor) + ",\n";
    return text + "];\n\n";
}

}  // namespace

int main() {
    // Sorted by name, so the order in which commands are registered does not change the output.
    std::map<std::string_view, std::string> functions;
    for (const auto& command : all_commands()) {
        // The functions of the window itself are declared in the interface's own code.
        if (!command.name.starts_with("plugin:")) functions[command.name] = function_of(command);
    }
    std::string events;
    for (const auto& event : all_events())
        events += "  \"" + std::string(event.name) + "\": " + type_of(*event.payload) + ";\n";

    // Made before anything is printed because it can still add declarations, and the loop over
    // them below must find them all. The other describe functions add none and can run while
    // printing.
    const auto games = describe_games();

    std::cout << "// Made from the core's records, events and commands. To renew it when they change:\n"
                 "// cmake --build --preset release --target records\n"
                 "import { invoke } from \"./shell\";\n\n";
    for (const auto& [name, declaration] : declarations) std::cout << declaration << '\n';
    std::cout << describe_failures() << games << describe_consumables() << describe_companion();
    std::cout << "/** Every event of the core, with what it carries. */\nexport interface CoreEvents {\n"
              << events << "}\n\n";
    std::cout << "/** Every command of the core. */\nexport const commands = {\n";
    for (const auto& [name, function] : functions) std::cout << function;
    std::cout << "};\n";
}
