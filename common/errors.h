#pragma once
#include <stdexcept>
#include <string>

// Errors are told apart by kind (the class) and by text. The texts are part of the contract: logs and callers read
// them.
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
// Data from outside that can't be taken: files, messages, snapshots.
COMMON_ERROR_KIND(DataError);
#undef COMMON_ERROR_KIND

// Carries the name of the parameter that was out of range.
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
