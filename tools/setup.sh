# Sourced by ./play, ./test and the scripts in bench/ and tests/: installs the packages that are missing, and builds.
set -eu
cd -P "$(dirname "${BASH_SOURCE[0]}")/.." # CMake would build all again for another path to this folder

# The packages below, whatever Conda, Homebrew or the user has set: others refuse the code, or don't find the libraries.
export PATH=/usr/bin:$PATH CXX=g++
unset CXXFLAGS LDFLAGS CPATH CPLUS_INCLUDE_PATH LIBRARY_PATH LD_LIBRARY_PATH PKG_CONFIG_PATH CMAKE_PREFIX_PATH

# sudo drops the proxy's settings, without which some schools reach no packages.
as_root() {
    if [ "$(id -u)" -eq 0 ]; then "$@"; return; fi
    sudo env http_proxy="${http_proxy-}" https_proxy="${https_proxy-}" no_proxy="${no_proxy-}" "$@"
}

# Packages for every build, for the client and the server, and for the tests.
build_packages=(g++ cmake ninja-build lld ccache libxxhash-dev libfast-float-dev zlib1g-dev)
client_packages=(
    pkg-config libsdl2-dev libgles-dev libegl1 libgl1-mesa-dri libglm-dev libfreetype-dev libharfbuzz-dev
    libcurl4-openssl-dev libngtcp2-dev libngtcp2-crypto-gnutls-dev libgnutls28-dev libmicrohttpd-dev libicu-dev
    libsqlitecpp-dev libssl-dev libsecret-1-dev liblua5.4-dev libarchive-dev libpng-dev ca-certificates
    libavformat-dev libavcodec-dev libswscale-dev libswresample-dev libavutil-dev libopus-dev
    libspeexdsp-dev
)
test_packages=(libgtest-dev libcpp-httplib-dev)

# has PACKAGE...: whether all of these are installed.
has() {
    local states
    states=$(dpkg-query -W -f='${Status}\n' "$@" 2> /dev/null) && ! grep -qv "ok installed" <<< "$states"
}

# need PACKAGE...: installs these Debian packages and build_packages, if any is missing.
need() {
    has "${build_packages[@]}" "$@" && return # the usual case, without a query per package
    local missing=() options=(-y -qq --no-install-recommends -o Dpkg::Use-Pty=0 -o DPkg::Lock::Timeout=300)
    for package in "${build_packages[@]}" "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "ok installed" || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    echo "Installing ${missing[*]}" >&2
    if ! command -v apt-get > /dev/null || ! as_root true; then
        echo "This needs Debian's apt-get, and root or sudo for it. If you know root's password, type this and start again:" >&2
        echo "su -lc 'apt-get update; apt-get install ${missing[*]}'" >&2
        exit 1
    fi
    as_root apt-get update -qq >&2 || echo "Some package sources couldn't be read." >&2
    # Packages mustn't ask questions, which would wait unseen. sudo passes on neither variables nor open files, so both
    # are set behind it. dpkg first completes an interrupted installation, as apt-get refuses to.
    if ! (
        set -o pipefail
        as_root env DEBIAN_FRONTEND=noninteractive sh -c \
            'dpkg --configure -a > /dev/null 2>&1; apt-get install "$@" 3>&1 > /dev/null' sh "${options[@]}" \
            -o APT::Status-Fd=3 "${missing[@]}" |
            show_packages
    ); then
        echo "They couldn't be installed." >&2
        exit 1
    fi
}

# say TEXT: replaces the last status line on a terminal.
say() { [ ! -t 2 ] || printf '\r%.79s\033[K' "$1" >&2; }

# Shows the progress of apt from its lines "dlstatus:NUMBER:PERCENT:TEXT" and "pmstatus:PACKAGE:PERCENT:TEXT".
show_packages() {
    local kind what percent text
    while IFS=: read -r kind what percent text; do
        case $kind in
        dlstatus) say "Loading packages: ${percent%%.*}%" ;;
        pmstatus) [ "$what" = dpkg-exec ] || say "Installing packages: ${percent%%.*}%, $what" ;;
        esac
    done
    say ""
}

# Shows the progress of a build from the output of cmake and ninja.
show_progress() {
    local line done=0 all=0 left
    [ -t 2 ] || exec cat > /dev/null
    while IFS= read -r -t 1 line || [ $? -gt 128 ]; do # updates each second, even while no step ends
        [[ $line != "-- Build files"* ]] || SECONDS=0
        if [[ $line =~ ^\[([1-9][0-9]*)/([0-9]+)\]\ [BL] ]]; then done=${BASH_REMATCH[1]} all=${BASH_REMATCH[2]}; fi
        [ $((10 * done)) -gt "$all" ] || continue # too early for an estimate
        left=$((SECONDS * (all - done) * (all + 3 * done) / (180 * done * done) + 1)) # minutes; early steps take less time
        say "Building: $done of $all steps, $([ $left -eq 1 ] && echo "less than a minute" || echo "$left minutes") to go"
    done
    say ""
}

# build FOLDER TARGET [CMAKE-OPTION...]: builds a target. A new folder leaves out client and tests, which need more
# packages, unless -DBUILD_CLIENT=ON or -DBUILD_TESTS=ON is given.
build() {
    local folder=$1 target=$2 log made_by
    shift 2
    if [ ! -w . ] && [ -x "$folder/$target" ]; then # installed for all users
        echo "You can't write to $PWD, so $target starts as it was built last." >&2
        export CONTENT_DIR=${CONTENT_DIR-$PWD/content} # the folder may have been copied after the build
        return
    fi
    need
    mkdir -p "$folder"
    # Two builds at once would damage each other's files. made_by can't be the lock: Windows shares refuse to read a
    # locked file.
    if ! exec 9>> "$folder/lock"; then
        [ -w . ] || { echo "$target isn't built yet, and you can't write to $PWD." >&2; exit 1; }
        echo "If an interrupted start as root left this file, type:" >&2
        echo "sudo chown -R --reference='$PWD' '$PWD/${folder%%/*}'" >&2
        exit 1
    fi
    flock -n 9 2> /dev/null || { echo "Waiting for another build in $folder/" >&2; flock 9; }
    # CMake refuses a project that was moved or copied, and a new compiler the headers that the old one has precompiled.
    # With ccache, a new start takes seconds.
    made_by="$PWD $(g++ --version | head -n 1)"
    if [ "$(cat "$folder/made_by" 2> /dev/null)" != "$made_by" ]; then
        rm -rf "$folder"/{CMakeCache.txt,CMakeFiles,build.ninja,.ninja_log}
        echo "$made_by" >| "$folder/made_by"
    fi
    log=$(mktemp)
    if [ ! -f "$folder/build.ninja" ]; then
        echo "Building. The first time, all has to be compiled." >&2
        set -- -DBUILD_CLIENT=OFF -DBUILD_TESTS=OFF "$@"
    fi
    # Copied from another computer, the folder may include parts whose packages are missing here.
    has "${client_packages[@]}" || set -- -DBUILD_CLIENT=OFF "$@"
    has "${test_packages[@]}" || set -- -DBUILD_TESTS=OFF "$@"
    has libbenchmark-dev || set -- -DBUILD_BENCH=OFF "$@"
    if ! (
        set -o pipefail
        # After a build as root, too, the project's owner can go on.
        [ "$(id -u)" -ne 0 ] || trap 'chown -R --reference=. "${folder%%/*}" 2> /dev/null || true' EXIT
        { cmake -S . -B "$folder" -G Ninja "$@" && cmake --build "$folder" --target "$target"; } 2>&1 |
            tee "$log" | show_progress
    ); then
        cat "$log" >&2
        rm -f "$log"
        echo "The build failed. If it fails again though the code is in order, delete $folder/made_by: all is then built anew." >&2
        exit 1
    fi
    rm -f "$log"
    exec 9>&-
}

# build_sanitized TARGET...: builds with address and undefined behaviour sanitizers in build-sanitize. All scripts share
# this folder, as it takes longest to build.
build_sanitized() {
    local target
    need "${test_packages[@]}" "${client_packages[@]}"
    for target; do
        build build-sanitize "$target" -DCMAKE_BUILD_TYPE=Sanitize -DBUILD_TESTS=ON -DBUILD_CLIENT=ON
    done
}
