#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>

#include "client_folders.h"
#include "events.h"
#include "failure.h"
#include "record.h"
#include "shape.h"
#include "shell.h"
#include "state.h"

namespace tallowick {

// The parts of the running program that commands can use.
struct Program {
    AppState& state;
    const Events& events;
    Shell* shell = nullptr;  // set before the first command runs
};

// `now` commands run one after another, in the order of their calls. They are short and never wait. `started`
// commands run on threads of their own, and end with the program.
//
// `finished` and `lasting` ones do so, too, but when the window is closed, the program only ends after them,
// because the player would miss their result. It waits ten seconds for `finished` ones: small changes, and
// short uploads that the player has asked for. `lasting` ones may take minutes: copies of files on this
// machine.
enum Mode { now, started, finished, lasting };

struct Answer {
    bool worked = false;
    // The result, or the failure: a text, or a record if the failure has a kind.
    std::string json;
    std::string failure = {};  // its sentence
};

constexpr auto describe(Type<Failure::Kind>) {
    return choices<Failure::Kind>(
        "other", "offline", "missing", "refused", "called_off", "no_copy", "game_gone");
}

namespace binding {

template <class T, class Tuple>
constexpr bool holds = false;
template <class T, class... Members>
constexpr bool holds<T, std::tuple<Members...>> = (std::is_same_v<T&, Members> || ...);

// A parameter of a command's function. If its type is a part of the program, it gets that part. Otherwise it
// gets the next argument of the call.
template <class Parameter>
constexpr bool is_part = std::is_same_v<Parameter, Events> || std::is_same_v<Parameter, Shell> ||
                         holds<Parameter, decltype(std::declval<AppState&>().parts())>;

template <class Part>
auto& part_of(Program& program) {
    if constexpr (std::is_same_v<Part, Events>) {
        return program.events;
    } else if constexpr (std::is_same_v<Part, Shell>) {
        return *program.shell;
    } else {
        return std::get<Part&>(program.state.parts());
    }
}

// The arguments of a call. They are read in the order of the command's keys.
class Arguments {
public:
    Arguments(std::string_view command, const JsonValue& given, const std::string_view* keys)
        : command_(command), given_(given), key_(keys) {}

    template <class T>
    T next() {
        return read<T>(*key_++);
    }

    // Reads a record from all arguments that the command does not name. Each field has its own key.
    template <class T>
    T rest() {
        T record;
        read_fields(record, describe(Type<T>{}));
        return record;
    }

private:
    template <class T, auto... members>
    void read_fields(T& record, Record<members...> described) {
        std::size_t index = 0;
        const auto read_field = [&]<class Value>(Value& value) {
            const auto key = keys_of<T>[index];
            const bool mayStay = (described.words[index++] & or_default) != 0;
            if (const auto* given = given_.find(key); mayStay && (!given || *given == JsonValue())) return;
            value = read<Value>(key);
        };
        (..., read_field(record.*members));
    }

    template <class T>
    T read(std::string_view key) {
        const JsonValue* value = given_.find(key);
        try {
            if (value != nullptr) return refuse_silent(read_json<T>(*value));
        } catch (const JsonError& error) {
            fail(key, error.what());
        }
        if constexpr (records::isOptional<T>) {
            return std::nullopt;
        } else {
            fail(key, "command " + std::string(command_) + " missing required key " + std::string(key));
        }
    }

    // Refuses a client on a disk that does not answer. The command would wait for ever, and a `now` command
    // would stop all others.
    template <class T>
    static T refuse_silent(T value) {
        if constexpr (std::is_convertible_v<T, std::optional<WowClient>>) {
            if (const std::optional<WowClient> client = value) refuse_silent_disk(*client);
        }
        return value;
    }

    [[noreturn]] void fail(std::string_view key, const std::string& reason) const;

    std::string_view command_;
    const JsonValue& given_;
    const std::string_view* key_;
};

// `Rest` is the record for the arguments without a key of their own, if there is one.
template <class Parameter, class Rest>
decltype(auto) supply(Program& program, Arguments& arguments) {
    using Plain = std::remove_cvref_t<Parameter>;
    if constexpr (is_part<Plain>) {
        return part_of<Plain>(program);
    } else if constexpr (std::is_same_v<Plain, Rest>) {
        return arguments.rest<Plain>();
    } else if constexpr (std::is_same_v<Plain, std::string_view>) {
        return arguments.next<std::string>();  // this keeps the value until the function returns
    } else {
        return arguments.next<Plain>();
    }
}

template <class Parameter>
constexpr const Shape** add_shape(const Shape** next) {
    if constexpr (!is_part<Parameter>) *next++ = &shape_of<Parameter>;
    return next;
}

// The types of the arguments, then that of the result.
template <std::size_t arguments, class Result, class... Parameters>
constexpr auto shapes_of() {
    std::array<const Shape*, arguments + 1> shapes{};
    auto next = shapes.data();
    ((next = add_shape<std::remove_cvref_t<Parameters>>(next)), ...);
    *next = &shape_of<std::remove_cvref_t<Result>>;
    return shapes;
}

// The first parameter of a member function is its object.
template <class Result, class... Parameters>
struct Signature {};
template <class Result, class... Parameters>
Signature<Result, Parameters...> signature_of(Result (*)(Parameters...));
template <class Result, class Owner, class... Parameters>
Signature<Result, Owner&, Parameters...> signature_of(Result (Owner::*)(Parameters...));
template <class Result, class Owner, class... Parameters>
Signature<Result, const Owner&, Parameters...> signature_of(Result (Owner::*)(Parameters...) const);

}  // namespace binding

// A command that the page can call: its name, its function, and the keys of the arguments in their order. If
// a key is missing for the last parameter, that is a record, and its fields are read from the other
// arguments.
struct Command {
    template <class Body>
    Command(std::string_view name, Mode mode, Body body)
        : Command(
              name, mode, body, std::array<std::string_view, 0>(), decltype(binding::signature_of(body))()) {}

    template <class Body, std::size_t count>
    Command(std::string_view name, Mode mode, Body body, const char* const (&keys)[count])
        : Command(name, mode, body, to_views(keys, std::make_index_sequence<count>()),
              decltype(binding::signature_of(body))()) {}

    std::string_view name;
    Mode mode;
    std::function<std::string(Program&, const JsonValue& arguments)> run;
    std::vector<std::string_view> keys;
    std::span<const Shape* const> shapes;  // first the types of the arguments, then that of the answer

private:
    template <std::size_t count, std::size_t... indices>
    static std::array<std::string_view, count> to_views(
        const char* const (&keys)[count], std::index_sequence<indices...>) {
        return {keys[indices]...};
    }

    template <class Body, std::size_t count, class Result, class... Parameters>
    Command(std::string_view name, Mode mode, Body body, std::array<std::string_view, count> keys,
        binding::Signature<Result, Parameters...>)
        : name(name), mode(mode), keys(keys.begin(), keys.end()) {
        constexpr std::size_t arguments = (0 + ... + !binding::is_part<std::remove_cvref_t<Parameters>>);
        constexpr bool hasRest = arguments == count + 1;
        static_assert(count == arguments || hasRest,
            "a command names one key for each argument that its function takes, but for a record at the end");
        using Last = std::tuple_element_t<sizeof...(Parameters),
            std::tuple<void*, std::remove_cvref_t<Parameters>...>>;
        using Rest = std::conditional_t<hasRest, Last, void>;
        static constexpr auto all = binding::shapes_of<arguments, Result, Parameters...>();
        shapes = all;
        run = [name, body, keys](Program& program, const JsonValue& given) {
            binding::Arguments arguments(name, given, keys.data());
            // The braces guarantee that the values are made from left to right.
            std::tuple<decltype(binding::supply<Parameters, Rest>(program, arguments))...> values{
                binding::supply<Parameters, Rest>(program, arguments)...};
            if constexpr (std::is_void_v<Result>) {
                std::apply(body, std::move(values));
                return std::string("null");
            } else {
                return write_json(std::apply(body, std::move(values)));
            }
        };
    }
};

// Sent if a file was damaged or could not be read. The message for the player says where it is.
constexpr Event<std::string> fileKept{"file-kept"};

// Sent at the start if something failed after the window had been closed. The message says what.
constexpr Event<std::string> notDone{"not-done"};

// Runs the command and waits for its end. If anything fails, the answer contains the error.
Answer answer_call(Program& program, const Command& command, std::string_view arguments);

// The answer if there is no command with this name.
Answer unknown_command(std::string_view name);

}  // namespace tallowick
