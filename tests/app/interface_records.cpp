// Prints ui/src/bridge/records.ts: what the interface has to know of the core's records and commands.
#include <iostream>
#include <map>

#include "catalogue_search.h"
#include "commands.h"
#include "download.h"

using namespace tallowick;

namespace {

// One function for each command. The last arguments may be left out where the core can do without them.
std::string function_of(const Command& command, TypeScript& script) {
    const auto types = command.types(script);
    std::string parameters, arguments;
    bool mayEnd = true;
    for (std::size_t index = command.keys.size(); index-- > 0;) {
        mayEnd = mayEnd && types[index].ends_with(TypeScript::orNull);
        const std::string key(command.keys[index]);
        const std::string separator = arguments.empty() ? "" : ", ";
        parameters = key + ": " + types[index] + (mayEnd ? " = null" : "") + separator + parameters;
        arguments = key + separator + arguments;
    }
    if (!arguments.empty()) arguments = ", { " + arguments + " }";
    const std::string name(command.name);
    return "  " + name + ": (" + parameters + ") =>\n    invoke<" + types.back() + ">(\"" + name + "\"" +
           arguments + "),\n";
}

}  // namespace

int main() {
    TypeScript script;
    std::map<std::string_view, std::string> functions;
    for (const auto& command : all_commands()) {
        // What the window itself can do has its place in the interface's own layer.
        if (!command.name.starts_with("plugin:")) functions[command.name] = function_of(command, script);
    }
    script.type_of<AddonProgress>();  // these come with events only
    script.type_of<AddonSearchProgress>();

    std::cout << "// Made from the core's records and commands. When they change, this writes it anew:\n"
                 "// cmake --build --preset release --target records\n"
                 "import { invoke } from \"./shell\";\n\n";
    for (const auto& [name, declaration] : script.declarations()) std::cout << declaration << '\n';
    std::cout << "/** Every command of the core, under its own name. */\nexport const core = {\n";
    for (const auto& [name, function] : functions) std::cout << function;
    std::cout << "};\n";
}
