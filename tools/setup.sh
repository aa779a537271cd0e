# Sourced by ./play and ./test: installs the packages that are missing, and builds.
set -eu
cd "$(dirname "${BASH_SOURCE[0]}")/.."

as_root() {
    if [ "$(id -u)" -eq 0 ]; then "$@"; else sudo "$@"; fi
}

# need PACKAGE...: by Debian's names; quick when everything is there.
need() {
    local missing=()
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "ok installed" || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    echo "Installing ${missing[*]}" >&2
    if ! command -v apt-get > /dev/null || { [ "$(id -u)" -ne 0 ] && ! command -v sudo > /dev/null; }; then
        echo "This needs Debian's apt-get, and root or sudo for it. Or install them yourself and start again." >&2
        exit 1
    fi
    as_root apt-get update -qq >&2
    # A question that a package asks would wait unseen; sudo keeps no variables but its own.
    as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends -o Dpkg::Use-Pty=0 \
        "${missing[@]}" > /dev/null
}

# On a terminal, says how far ninja is, whose lines it reads.
show_progress() {
    local line done all left
    [ -t 2 ] || exec cat > /dev/null
    SECONDS=0
    while IFS= read -r line; do
        [[ $line =~ ^\[([1-9][0-9]*)/([0-9]+)\] ]] || continue
        done=${BASH_REMATCH[1]} all=${BASH_REMATCH[2]}
        left=$((SECONDS * (all - done) / done))
        printf '\r%d of %d steps, %d:%02d to go\033[K' "$done" "$all" $((left / 60)) $((left % 60)) >&2
    done
    printf '\r\033[K' >&2
}

# build FOLDER TARGET [CMAKE-OPTION...]: a new folder has neither client nor tests, which need packages of their own; who
# wants them names them (-DBUILD_CLIENT=ON, -DBUILD_TESTS=ON).
build() {
    local folder=$1 target=$2 log
    shift 2
    log=$(mktemp)
    if [ ! -f "$folder/build.ninja" ]; then
        echo "Building. The first time takes some minutes." >&2
        set -- -DBUILD_CLIENT=OFF -DBUILD_TESTS=OFF "$@"
    fi
    if ! (
        set -o pipefail
        { cmake -S . -B "$folder" -G Ninja "$@" && cmake --build "$folder" --target "$target"; } 2>&1 |
            tee "$log" | show_progress
    ); then
        cat "$log" >&2
        rm -f "$log"
        echo "The build failed." >&2
        exit 1
    fi
    rm -f "$log"
}

# build_sanitized TARGET...: in build-sanitize, where any wild access ends the program. One folder for all who want that:
# nothing takes longer to build.
build_sanitized() {
    local target
    need "${test_packages[@]}" "${client_packages[@]}"
    for target; do
        build build-sanitize "$target" -DCMAKE_BUILD_TYPE=Sanitize -DBUILD_TESTS=ON -DBUILD_CLIENT=ON
    done
}

# What only the client needs: window, drawing, letters, sound, network, scripts, stored credentials, video.
client_packages=(
    pkg-config libsdl2-dev libgles-dev libegl1 libgl1-mesa-dri libglm-dev libfreetype-dev libharfbuzz-dev
    fonts-noto-core fonts-noto-extra libopenal-dev libcurl4-openssl-dev libenet-dev libmicrohttpd-dev libicu-dev libsqlitecpp-dev
    libssl-dev libsecret-1-dev liblua5.4-dev libarchive-dev libpng-dev libtinygltf-dev libavformat-dev libavcodec-dev libswscale-dev
    libswresample-dev libavutil-dev
)
# What only the tests need; the second plays the web.
test_packages=(libgtest-dev libcpp-httplib-dev)

need g++ cmake ninja-build lld ccache libxxhash-dev zlib1g-dev
