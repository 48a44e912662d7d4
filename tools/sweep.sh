#!/usr/bin/env bash
# tools/sweep.sh FOLDER: tests the PDF engine with all PDF files in a folder and its subfolders. Each file gets a
# process of its own, so that crashes and endless loops do not stop the sweep. Other programs check the saved files.
#
# Environment variables: PASSWORDS="one two" for encrypted documents, LIMIT=60 for the time limit per file in seconds
folder=$(realpath -- "${1:?Usage: tools/sweep.sh FOLDER}")
source "$(dirname "$0")/setup.sh"
build release sweep >/dev/null

# makeVariant KIND FILE TARGET: copies the file as it is, rewrites it with object streams, or encrypts it, without
# (protected) or with (locked) a password for opening it.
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
        [ -s "$folder/$variant.pdf" ] || continue # qpdf cannot read the file, or does not know its password
        # shellcheck disable=SC2086 # PASSWORDS contains several words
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
