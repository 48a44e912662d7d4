# Sourced by ./run, ./check and ./bench: the folder of the project, missing packages, and the number of build jobs.
set -euo pipefail
top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$top"

installMissingPackages() {
    command -v dpkg-query >/dev/null || { echo "This is no Debian system: install what tools/packages.txt lists by other means." >&2; return; }
    local missing native
    native=$(dpkg --print-architecture)
    # What is installed for another processor, too, as Wine does it, stands there a second time, as NAME:i386.
    mapfile -t missing < <(grep -v -e '^#' -e '^$' tools/packages.txt | grep -vxFf <(
        dpkg-query -W -f='${db:Status-Status} ${binary:Package}\n' | sed -n "s/:$native$//; s/^installed //p"))
    ((${#missing[@]})) || return 0
    local asRoot=()
    echo "Installing: ${missing[*]}"
    if ((EUID != 0)); then
        asRoot=(sudo)
        command -v sudo >/dev/null && sudo -v || {
            printf '%s\n' "You may not install packages. Run this as root, then start again:" \
                "apt-get update; apt-get install --no-install-recommends ${missing[*]}" >&2
            exit 1
        }
    fi
    # Somebody else may be at it, too. apt waits for those who install, but not for those who fetch the lists.
    local failure
    until failure=$("${asRoot[@]}" env LC_ALL=C apt-get update -qq 2>&1); do
        [[ $failure == *"Could not get lock"* ]] || { echo "$failure" >&2; break; } # the other sources may have them all
        sleep 1
    done
    "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -q -o DPkg::Lock::Timeout=-1 --no-install-recommends "${missing[@]}"
}

# A compiler of Qt code under sanitizers takes up to a gigabyte: fewer jobs where memory is short.
buildJobs() {
    local cores memoryInGb
    cores=${JOBS:-$(nproc)}
    memoryInGb=$(awk '/MemTotal/ { print int($2 / 1048576) }' /proc/meminfo)
    echo $((cores < memoryInGb + 1 ? cores : memoryInGb + 1))
}

# build PRESET [TARGET …]. Two builds at once in one folder would damage each other's files: the second one waits, if the
# disk knows locks.
build() {
    local preset=$1 turn
    shift
    mkdir -p build
    exec {turn}>"build/$preset.lock"
    flock --nonblock "$turn" || { echo "Waiting for another build in build/$preset …"; flock "$turn"; } || true
    # What was built before the project was moved or copied here, or before an upgrade of Debian, goes on with files of then.
    noted() { sed -n "s/^CMAKE_$1:INTERNAL=//p" "build/$preset/CMakeCache.txt" 2>/dev/null; }
    [[ $(noted HOME_DIRECTORY) -ef . && -d $(noted ROOT) ]] || rm -rf "build/$preset"
    [[ -f build/$preset/build.ninja ]] || cmake --preset "$preset" >/dev/null
    cmake --build "build/$preset" --parallel "$(buildJobs)" --target "${@:-all}"
    exec {turn}>&-
}
