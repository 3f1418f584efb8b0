# Language, warning and sanitizer settings for every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)

add_compile_options(
  -Wall -Wextra -Werror -Wnon-virtual-dtor -Wsuggest-override
  # Records are initialised by the fields that differ from their defaults.
  -Wno-missing-field-initializers
  # GCC 12 reports overlaps inside std::string that cannot happen (GCC bug 105329).
  -Wno-restrict
  -fno-exceptions
  # Peers must compute the same scores, so no fused multiply-add.
  -ffp-contract=off
  # Lets ccache see the precompiled header.
  -fpch-preprocess)

set(DUVI_SANITIZERS "" CACHE STRING "The list for -fsanitize=, or empty")
if(DUVI_SANITIZERS)
  add_compile_options(-fsanitize=${DUVI_SANITIZERS} -fno-sanitize-recover=all
                      -fno-omit-frame-pointer
                      # Instrumentation defeats this analysis; the optimised build runs it.
                      -Wno-maybe-uninitialized)
  add_link_options(-fsanitize=${DUVI_SANITIZERS})
endif()

# Clang builds only the fuzzers, and does not know the options above that concern GCC.
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  add_compile_options(-Wno-unknown-warning-option -Wno-unused-command-line-argument
                      -Wno-error "SHELL:-Xclang -fno-pch-timestamp"
                      # It cannot make an empty string of GCC 12's library at compile time.
                      -Dconstinit= -Wno-keyword-macro)
endif()

# Named ahead of our archives, so that what a shared library needs of std::string comes from here
# and not from whichever of our objects holds a copy, which would bring in all that it calls.
add_link_options(-lstdc++)
