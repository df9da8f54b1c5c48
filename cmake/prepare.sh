# Sourced by ./run and ./test: installs the packages that are missing and builds the release.
set -euo pipefail

fail() {
    printf '%s\n' "$@" >&2
    exit 1
}

missing_packages() {
    local wanted
    wanted=$(sed 's/#.*//' packages.txt)
    # shellcheck disable=SC2086
    comm -23 <(printf '%s\n' $wanted | sort) \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' | sort -u)
}

install_packages() {
    command -v dpkg-query >/dev/null || fail "This needs Debian 12 or a system with its packages (see packages.txt)."
    local missing as_root=
    missing=$(missing_packages | xargs)
    [ -n "$missing" ] || return 0
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || fail "These packages are missing: $missing" \
            "Install them as root with: apt-get install $missing"
        as_root=sudo
    fi
    echo "Installing packages: $missing"
    local install="$as_root env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends $missing"
    $install >/dev/null 2>&1 || { $as_root apt-get update -qq && $install >/dev/null; } ||
        fail "The packages could not be installed. Is there a network? Then try: apt-get update && apt-get install $missing"
}

# Builds the release with all cores; says nothing of it when there is nothing to do.
build_release() {
    local log=build/release.log
    mkdir -p build
    if ! cmake --preset release -DVEX_STRICT="${VEX_STRICT:-OFF}" >"$log" 2>&1; then
        tail -n 30 "$log" >&2
        fail "CMake could not set up the build; the lines above say why. 'rm -r build' starts afresh."
    fi
    if ! cmake --build --preset release -- -n | grep -q 'no work to do'; then
        echo "Building (the first time takes a few minutes) ..."
    fi
    if ! cmake --build --preset release >"$log" 2>&1; then
        grep -E -m 20 'error|FAILED|undefined' "$log" >&2 || tail -n 30 "$log" >&2
        fail "The build failed; the whole story is in $log."
    fi
}

install_packages
build_release
