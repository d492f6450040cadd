#pragma once

#include <span>
#include <string_view>
#include <type_traits>

#include "record.h"

namespace tallowick {

// Describes the JSON form of a type, as plain data. The interface's TypeScript types are made from this, so
// that nobody has to write them a second time.
struct Shape {
    enum Kind { anything, nothing, truth, number, text, optional, list, map, choice, record };
    struct Member {
        std::string_view key;
        Words words;
        const Shape* shape;
    };

    Kind kind = anything;
    const Shape* inner = nullptr;  // the type inside an optional value, a list or a map
    // The name of a choice or record; the members below also belong to these.
    std::string_view name;
    std::span<const std::string_view> texts;  // the possible values of a choice
    std::span<const Member> members;
};

template <class T>
constexpr Shape make_shape();
template <class T>
inline constexpr Shape shape_of = make_shape<T>();

namespace shapes {

template <class Enumeration>
inline constexpr auto texts = describe(Type<Enumeration>{}).texts;

template <class T, auto... members, std::size_t... index>
constexpr auto members_of(Record<members...> record, std::index_sequence<index...>) {
    return std::array{Shape::Member{keys_of<T>[index],
        record.words[index],
        &shape_of<std::remove_reference_t<decltype(std::declval<T&>().*members)>>}...};
}
template <class T>
inline constexpr auto members = members_of<T>(describe(Type<T>{}), records::Places<T>());

}  // namespace shapes

template <class T>
constexpr Shape make_shape() {
    if constexpr (std::is_void_v<T> || std::is_null_pointer_v<T>) {
        return {Shape::nothing};
    } else if constexpr (std::is_same_v<T, bool>) {
        return {Shape::truth};
    } else if constexpr (std::is_arithmetic_v<T>) {
        return {Shape::number};
    } else if constexpr (std::is_convertible_v<T, std::string_view> ||
                         std::is_same_v<T, std::filesystem::path>) {
        return {Shape::text};
    } else if constexpr (requires { typename T::Content; }) {  // the type only stands for another one
        return make_shape<typename T::Content>();
    } else if constexpr (records::isOptional<T>) {
        return {Shape::optional, &shape_of<typename T::value_type>};
    } else if constexpr (requires { typename T::mapped_type; }) {
        return {Shape::map, &shape_of<typename T::mapped_type>};
    } else if constexpr (requires { typename T::value_type; }) {
        return {Shape::list, &shape_of<typename T::value_type>};
    } else if constexpr (std::is_enum_v<T>) {
        return {Shape::choice, nullptr, records::name_of_type<T>(), shapes::texts<T>};
    } else if constexpr (Described<T>) {
        return {Shape::record, nullptr, records::name_of_type<T>(), {}, shapes::members<T>};
    } else {
        return {Shape::anything};
    }
}

}  // namespace tallowick
