#!/usr/bin/env bash
# tools/elsewhere.sh RELEASE [TESTS]: as root, does what ./check does, but in another release of Debian, such as trixie.
# The release lies in build/RELEASE (3 GB), also what is built there: the next time goes on from that.
source "$(dirname "$0")/setup.sh"
release=${1:?Which release of Debian?}
shift
there=$top/build/$release
inOwnMounts=(unshare --mount --propagation private) # they are gone as soon as it ends, however it does
if [[ ! -e $there/quillmark ]]; then
    command -v debootstrap >/dev/null || apt-get install -y -q --no-install-recommends debootstrap
    "${inOwnMounts[@]}" debootstrap --variant=minbase "$release" "$there"
    cp /etc/apt/apt.conf.d/99* "$there/etc/apt/apt.conf.d/" 2>/dev/null || true # what this computer tells apt besides
    mkdir -p "$there"/{built,quillmark}
fi
exec "${inOwnMounts[@]}" bash -ec '
    there=$1 top=$2
    mount -t proc proc "$there/proc"
    mount --rbind /dev "$there/dev"
    mount --rbind /sys "$there/sys"
    mount --bind "$top" "$there/quillmark"
    mount --bind "$there/built" "$there/quillmark/build"
    exec chroot "$there" env -i HOME=/root LANG=C.UTF-8 PATH="$PATH" ${JOBS:+JOBS=$JOBS} /quillmark/check "${@:3}"
' _ "$there" "$top" "$@"
