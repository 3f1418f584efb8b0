#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The command line. An option is written `-name` or `--name`; its value follows as the next
// argument or after `=`.

/// What is wrong with the arguments of a program with that usage text, or nothing. The text names
/// each option as `--name`, or as `--name VALUE`; where VALUE is just N it is a whole number.
std::string OptionMistake(const std::vector<std::string>& arguments, std::string_view usage);

/// What a program with that usage text does first: it prints the text when asked for help, and what
/// is wrong with the arguments. Where it is to end with that, this is its status.
std::optional<int> OptionExit(const std::vector<std::string>& arguments, std::string_view usage);

/// `arguments` does not include the program's name.
void OptionInit(std::vector<std::string> arguments);
void OptionTerminate();

/// True for a bare `--name`; `--name=0` and `--name=false` turn it off.
bool OptionBool(std::string_view name, bool fallback = false);
/// The last value given.
std::string OptionStr(std::string_view name, std::string_view fallback = {});
int OptionInt(std::string_view name, int fallback);
/// Every value of an option that may be repeated, in order.
std::vector<std::string> OptionStrs(std::string_view name);
