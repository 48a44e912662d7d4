#!/usr/bin/env bash
# tools/elsewhere.sh RELEASE [TESTS]: runs ./check in a chroot with another Debian release, such as trixie. Needs root.
# Keeps the release and its build in build/RELEASE (3 GB), so that the next run is faster.
source "$(dirname "$0")/setup.sh"
release=${1:?Usage: tools/elsewhere.sh RELEASE [TESTS]}
shift
root=$top/build/$release
withOwnMounts=(unshare --mount --propagation private) # mounts disappear when the command ends, even if it fails
if [[ ! -e $root/quillmark ]]; then
    command -v debootstrap >/dev/null || apt-get install -y -q -o DPkg::Lock::Timeout=-1 --no-install-recommends debootstrap
    "${withOwnMounts[@]}" debootstrap --variant=minbase "$release" "$root"
    cp /etc/apt/apt.conf.d/99* "$root/etc/apt/apt.conf.d/" 2>/dev/null || true # local settings of apt, such as a proxy
    mkdir -p "$root"/{built,quillmark}
fi
exec "${withOwnMounts[@]}" bash -ec '
    root=$1 top=$2
    mount -t proc proc "$root/proc"
    mount --rbind /dev "$root/dev"
    mount --rbind /sys "$root/sys"
    mount --bind "$top" "$root/quillmark"
    mount --bind "$root/built" "$root/quillmark/build"
    exec chroot "$root" env -i HOME=/root LANG=C.UTF-8 PATH="$PATH" ${JOBS:+JOBS=$JOBS} /quillmark/check "${@:3}"
' _ "$root" "$top" "$@"
