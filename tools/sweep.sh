#!/usr/bin/env bash
# tools/sweep.sh FOLDER: tries the PDF engine on every PDF below a folder. One process for each, with a time limit, so that
# a crash or an endless document is counted and the sweep goes on.
# PASSWORDS="one two" are tried on protected documents, LIMIT=60 is the time for each in seconds.
folder=$(realpath -- "${1:?Which folder?}")
source "$(dirname "$0")/setup.sh"
build release sweep >/dev/null

sweepOne() {
    local result code
    # shellcheck disable=SC2086 # the passwords are several words
    result=$(timeout --kill-after=5 "${LIMIT:-60}" build/release/tools/sweep/sweep "$1" ${PASSWORDS:-} 2>/dev/null)
    code=$?
    case $code in
    0) ;;
    124 | 137) result=$'failed\ttime limit' ;;
    *) result=$'failed\t'"crash ($code)" ;;
    esac
    printf '%s\t%s\n' "$result" "$1"
}
export -f sweepOne

results=$(mktemp)
trap 'rm -f "$results"' EXIT
find "$folder" -type f -iname '*.pdf' -print0 |
    xargs -0 -r -n 1 -P "$(buildJobs)" bash -c 'sweepOne "$1"' _ | tee "$results"

echo
awk -F '\t' '{ sub(/:.*/, "", $2); count[$1 == "failed" ? "failed, " $2 : $1]++ }
    END { for (kind in count) printf "%5d  %s\n", count[kind], kind }' "$results" | sort -k 2
! grep -q '^failed' "$results"
