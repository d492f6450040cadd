/*
 * Turns C++ types into TypeScript source. type_of returns the text for the place where a type is
 * used, and on the way it collects the declarations of the described types that it meets. declare
 * and interface call type_of again for the members, so one call for an outer record also declares
 * the types below it. The map therefore grows with the calls and is complete only after the last
 * one.
 */
#pragma once

#include <array>
#include <map>
#include <span>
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
        // The order of these tests matters. A bool is also arithmetic, a std::string also has a
        // value_type, and a map has both a mapped_type and a value_type, so the narrower test must
        // come first.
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
            // In TypeScript, [] binds more tightly than |. Without the brackets, a list of
            // optional numbers would become number | null[], which is a number or a list of nulls.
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
    struct Member {
        std::string_view name;
        Words words;
        // Points to the type_of of the member's own type, so that interface can work without being
        // a template.
        std::string (TypeScript::*type)();
    };

    template <class T>
    std::string declare() {
        const std::string name(records::name_of_type<T>());
        // The empty entry must be there before the members are written. A record with a list of
        // itself comes back here and gets just its name, instead of calling itself without end.
        if (!declarations_.try_emplace(name).second) return name;  // it may hold itself
        if constexpr (std::is_enum_v<T>) {
            declarations_[name] = enumeration(name, describe(Type<T>{}).texts);
        } else {
            declarations_[name] = interface(name, members<T>(describe(Type<T>{})));
        }
        return name;
    }

    template <class T, auto... each>
    static std::array<Member, sizeof...(each)> members(Record<each...> record) {
        auto words = record.words.begin();
        // Values in braces are evaluated from left to right, so each step of the iterator meets
        // the words of its own member.
        return {Member{records::name_of_member<each>(), *words++, &TypeScript::type_of<ValueOf<T, each>>}...};
    }
    // The expression yields a reference to the member, which must be removed so that the tests in
    // type_of see the plain type.
    template <class T, auto member>
    using ValueOf = std::remove_reference_t<decltype(std::declval<T&>().*member)>;

    std::string enumeration(const std::string& name, std::span<const std::string_view> texts);
    std::string interface(const std::string& name, std::span<const Member> members);

    std::map<std::string, std::string> declarations_;
};

}  // namespace tallowick
