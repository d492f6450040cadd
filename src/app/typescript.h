#pragma once

#include <map>
#include <string>
#include <type_traits>

#include "record.h"

namespace tallowick {

template <class T>
concept Text = std::is_convertible_v<T, std::string_view> || std::is_same_v<T, std::filesystem::path>;

// Tells the interface's types of what the core reads and writes, so that no one writes them a second time.
class TypeScript {
public:
    static constexpr std::string_view orNull = " | null";

    // The type of a value's JSON form. Records and enumerations go by their names and are declared once.
    template <class T>
    std::string type_of() {
        if constexpr (std::is_void_v<T> || std::is_null_pointer_v<T>) {
            return "null";
        } else if constexpr (std::is_same_v<T, bool>) {
            return "boolean";
        } else if constexpr (std::is_arithmetic_v<T>) {
            return "number";
        } else if constexpr (Text<T>) {
            return "string";
        } else if constexpr (requires { typename T::Content; }) {  // stands for another type
            return type_of<typename T::Content>();
        } else if constexpr (records::isOptional<T>) {
            return type_of<typename T::value_type>() + std::string(orNull);
        } else if constexpr (requires { typename T::mapped_type; }) {
            return "Record<string, " + type_of<typename T::mapped_type>() + ">";
        } else if constexpr (requires { typename T::value_type; }) {
            const auto element = type_of<typename T::value_type>();
            return element.ends_with(orNull) ? "(" + element + ")[]" : element + "[]";
        } else if constexpr (Described<T>) {
            return declare<T>();
        } else {
            return "unknown";
        }
    }

    // The declarations by name.
    const std::map<std::string, std::string>& declarations() const { return declarations_; }

private:
    template <class T>
    std::string declare() {
        constexpr auto description = describe(Type<T>{});
        if constexpr (std::is_enum_v<T>) {
            std::string choices;
            for (const auto text : description.texts) choices += " | \"" + std::string(text) + '"';
            const std::string name(enumeration_name<T>());
            declarations_[name] = "export type " + name + " =" + choices.substr(2) + ";\n";
            return name;
        } else {
            const std::string name(description.name);
            if (!declarations_.try_emplace(name).second) return name;  // it may hold itself
            std::string members;
            const auto add = [&](const auto& field) {
                using Value = std::remove_reference_t<decltype(std::declval<T&>().*field.member)>;
                const auto mark = field.words & left_out ? "?: " : ": ";
                members += "  " + std::string(field.key) + mark + type_of<Value>() + ";\n";
            };
            std::apply([&](const auto&... fields) { (add(fields), ...); }, description.fields);
            declarations_[name] = "export interface " + name + " {\n" + members + "}\n";
            return name;
        }
    }

    // The compiler spells it out: "… [with Enumeration = tallowick::Flavor; …]".
    template <class Enumeration>
    static constexpr std::string_view enumeration_name() {
        std::string_view text = __PRETTY_FUNCTION__;
        text.remove_prefix(text.find("Enumeration = ") + 14);
        text = text.substr(0, text.find_first_of(";]"));
        return text.substr(text.rfind(':') + 1);
    }

    std::map<std::string, std::string> declarations_;
};

}  // namespace tallowick
