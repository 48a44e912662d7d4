# Functions for ./run, ./check, ./bench and the scripts in tools/. Changes to the project folder when it is sourced.
set -euo pipefail
top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$top"

installMissingPackages() {
    command -v dpkg-query >/dev/null || { echo "Not a Debian system: install the packages in tools/packages.txt yourself." >&2; return; }
    local missing native
    native=$(dpkg --print-architecture)
    # Removes the architecture from package names. Only packages of this architecture count, not NAME:i386.
    mapfile -t missing < <(grep -v -e '^#' -e '^$' tools/packages.txt | grep -vxFf <(
        dpkg-query -W -f='${db:Status-Status} ${binary:Package}\n' | sed -n "s/:$native$//; s/^installed //p"))
    ((${#missing[@]})) || return 0
    local asRoot=()
    echo "Installing: ${missing[*]}"
    if ((EUID != 0)); then
        asRoot=(sudo)
        command -v sudo >/dev/null && sudo -v || {
            printf '%s\n' "You do not have permission to install packages. Run this command as root, then try again:" \
                "apt-get update; apt-get install --no-install-recommends ${missing[*]}" >&2
            exit 1
        }
    fi
    # `apt-get update` fails if another process holds the lock. `apt-get install` can wait for it. After other errors, the
    # installation is tried nevertheless, because another repository may have the packages.
    local failure
    until failure=$("${asRoot[@]}" env LC_ALL=C apt-get update -qq 2>&1); do
        [[ $failure == *"Could not get lock"* ]] || { echo "$failure" >&2; break; }
        sleep 1
    done
    "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -q -o DPkg::Lock::Timeout=-1 --no-install-recommends "${missing[@]}"
}

# Prints the number of parallel jobs. A compiler process needs up to 1 GB for Qt code with sanitizers.
buildJobs() {
    local cores memoryInGb
    cores=${JOBS:-$(nproc)}
    memoryInGb=$(awk '/MemTotal/ { print int($2 / 1048576) }' /proc/meminfo)
    echo $((cores < memoryInGb + 1 ? cores : memoryInGb + 1))
}

# build PRESET [TARGET …]: builds in build/PRESET. Waits for another build there, because simultaneous builds would
# damage each other's files. File systems without locks are not protected.
build() {
    local preset=$1 lock
    shift
    mkdir -p build
    exec {lock}>"build/$preset.lock"
    flock --nonblock "$lock" || { echo "Waiting for another build in build/$preset …"; flock "$lock"; } || true
    # Starts from scratch if the project was moved or copied, or if Debian was upgraded, because the build folder still
    # refers to the old paths.
    cached() { sed -n "s/^CMAKE_$1:INTERNAL=//p" "build/$preset/CMakeCache.txt" 2>/dev/null; }
    [[ $(cached HOME_DIRECTORY) -ef . && -d $(cached ROOT) ]] || rm -rf "build/$preset"
    [[ -f build/$preset/build.ninja ]] || cmake --preset "$preset" >/dev/null
    cmake --build "build/$preset" --parallel "$(buildJobs)" --target "${@:-all}"
    exec {lock}>&-
}
