#!/usr/bin/env bash
# tools/sweep.sh FOLDER: tries the PDF engine on every PDF below a folder. One process for each, with a time limit, so that
# a crash or an endless document is counted and the sweep goes on. Other programs judge what it saves.
# PASSWORDS="one two" are tried on protected documents, LIMIT=60 is the time for each in seconds.
folder=$(realpath -- "${1:?Which folder?}")
source "$(dirname "$0")/setup.sh"
build release sweep >/dev/null

# The file as most programs write it today, or protected: without and with a password to open it.
makeVariant() {
    case $1 in
    plain) cp "$2" "$3" ;;
    streams) qpdf --object-streams=generate "$2" "$3" ;;
    protected) qpdf --object-streams=generate --encrypt "" owner 128 --use-aes=y -- "$2" "$3" ;;
    locked) qpdf --encrypt open owner 256 -- "$2" "$3" ;;
    esac &>/dev/null
}

sweepOne() {
    local variant result code folder
    folder=$(mktemp -d)
    for variant in plain streams protected locked; do
        makeVariant $variant "$1" "$folder/$variant.pdf"
        [ -s "$folder/$variant.pdf" ] || continue # qpdf cannot read it, or its password is not known
        # shellcheck disable=SC2086 # the passwords are several words
        result=$(timeout --kill-after=5 "${LIMIT:-60}" build/release/tools/sweep/sweep "$folder/$variant.pdf" \
            open ${PASSWORDS:-} 2>/dev/null)
        code=$?
        case $code in
        0) ;;
        124 | 137) result=$'failed\ttime limit' ;;
        *) result=$'failed\t'"crash ($code)" ;;
        esac
        printf '%s\t%s\t%s\n' "$result" "$variant" "$1"
    done
    rm -rf "$folder"
}
export -f makeVariant sweepOne

results=$(mktemp)
trap 'rm -f "$results"' EXIT
find "$folder" -type f -iname '*.pdf' -print0 |
    xargs -0 -r -n 1 -P "$(buildJobs)" bash -c 'sweepOne "$1"' _ | tee "$results"

echo
awk -F '\t' '{ sub(/:.*/, "", $2); count[$1 == "failed" ? "failed, " $2 : $1]++ }
    END { for (kind in count) printf "%5d  %s\n", count[kind], kind }' "$results" | sort -k 2
! grep -q '^failed' "$results"
