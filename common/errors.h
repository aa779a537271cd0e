#pragma once
#include <stdexcept>
#include <string>

// Exceptions. Callers distinguish them by class and sometimes by text, and logs show the texts: don't change them
// lightly.
namespace common {

struct Error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

#define COMMON_ERROR_KIND(Name)  \
    struct Name : Error {        \
        using Error::Error;      \
        Name() : Error(#Name) {} \
    }
COMMON_ERROR_KIND(KeyNotFoundError);
COMMON_ERROR_KIND(ArgumentError);
COMMON_ERROR_KIND(IndexOutOfRangeError);
COMMON_ERROR_KIND(InvalidCastError);
COMMON_ERROR_KIND(InvalidOperationError);
COMMON_ERROR_KIND(NotSupportedError);
COMMON_ERROR_KIND(FormatError);
COMMON_ERROR_KIND(OverflowError);
// Invalid data from outside: files, messages, snapshots.
COMMON_ERROR_KIND(DataError);
#undef COMMON_ERROR_KIND

// Parameter: the name of the argument.
struct ArgumentOutOfRangeError : ArgumentError {
    explicit ArgumentOutOfRangeError(std::string parameter)
        : ArgumentError(parameter), Parameter(std::move(parameter)) {}
    std::string Parameter;
};
struct ArgumentNullError : ArgumentError {
    explicit ArgumentNullError(std::string parameter) : ArgumentError(parameter), Parameter(std::move(parameter)) {}
    std::string Parameter;
};

} // namespace common
