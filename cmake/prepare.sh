# Sourced by ./run, ./test and .ci/run, which name what they need: a preset of CMakePresets.json and, for the program
# alone, "the program" of packages.txt. Installs the packages that are missing and builds the preset.
set -euo pipefail

fail() {
    printf '%s\n' "$@" >&2
    exit 1
}

missing_packages() {
    local wanted
    wanted=$(sed "${1:+/^# $1/,/^# /!d;}s/#.*//" packages.txt)
    # shellcheck disable=SC2086
    comm -23 <(printf '%s\n' $wanted | sort) \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' | sort -u)
}

install_packages() {
    command -v dpkg-query >/dev/null || fail "This needs Debian 12 or a system with its packages (see packages.txt)."
    local missing as_root=
    missing=$(missing_packages "$@" | xargs)
    [ -n "$missing" ] || return 0
    echo "These packages are missing: $missing"
    local by_hand="apt-get update && apt-get install $missing"
    if [ "$(id -u)" != 0 ]; then
        as_root=sudo
        { command -v sudo >/dev/null && sudo true; } || fail "Install them as root: $by_hand"
    fi
    echo "Installing them ..."
    # A new machine may still be busy with its first updates, and has no list of packages yet.
    local install="$as_root env DEBIAN_FRONTEND=noninteractive apt-get install -o DPkg::Lock::Timeout=300 -qq -y
        --no-install-recommends $missing"
    $install >/dev/null 2>&1 || { $as_root apt-get update -qq && $install; } 2>&1 >/dev/null | tail -n 5 >&2 ||
        fail "The packages could not be installed. Is there a network? Then try as root: $by_hand"
}

# Reads what a build says, and tells that it goes on; on a terminal also how far it is.
show_progress() {
    local line text="Building (the first time takes a few minutes) ..." told=
    while read -r line; do
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\] && ($told || $line == *" Building "*) ]] || continue
        if [ -t 1 ]; then
            printf '\r%s %s of %s' "$text" "${BASH_REMATCH[@]:1}"
        elif [ -z "$told" ]; then
            echo "$text"
        fi
        told=yes
    done
    [ -z "$told" ] || [ ! -t 1 ] || echo
}

# Builds a preset with all cores; says nothing of it when there is nothing to do.
build() {
    local log=build/$1.log
    mkdir -p build
    compgen -G 'build/*/build.ninja' >/dev/null || echo "Setting up the build ..."
    if ! cmake --preset "$1" ${VEX_STRICT:+-DVEX_STRICT="$VEX_STRICT"} >"$log" 2>&1; then
        tail -n 30 "$log" >&2
        fail "CMake could not set up the build; the lines above say why. 'rm -r build' starts afresh."
    fi
    if ! cmake --build --preset "$1" 2>&1 | tee "$log" | show_progress; then
        grep -E -m 20 'error|FAILED|undefined' "$log" >&2 || tail -n 30 "$log" >&2
        fail "The build failed; the whole story is in $log."
    fi
}
