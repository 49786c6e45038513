#!/usr/bin/env bash
# convert_manners.sh CONVERT LIBRARY ASSEMBLE
#
# What the programs answer to bad calls, and that they never leave anything but a whole file under a free name.
set -uo pipefail
convert=$1 library=$2 assemble=$3 program=$1
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder" || exit 1
failures=0

complain() {
    echo "$*" >&2
    failures=$((failures + 1))
}

# The exit code, and one line that says why.
expect() { # CODE WORDS ARGUMENT...
    local code=$1 words=$2
    shift 2
    "$program" "$@" >out 2>err
    judge "$code" "$words" "$?" "$*"
}
judge() { # CODE WORDS GOT CALL
    [ "$3" -eq "$1" ] || complain "$4: exit code $3 instead of $1"
    [ ! -s out ] && [ "$(wc -l <err)" -eq 1 ] && grep -q "$2" err || complain "$4: said $(cat out err)"
    rm -f out err
}

"$convert" "$library" sample.tmx >/dev/null || complain "no sample"
# Whatever the addresses of a process are: the same conversion gives the same file.
for again in 1 2 3; do
    "$convert" "$library" sample.tmx "built$again.tmx" >out || complain "no result"
    grep -q "area mm2" out || complain "the sample's unit is lost"
    cmp built1.tmx "built$again.tmx" || complain "another process, another file"
done
rm out
# A model whose first face has no surface, and a name that no other format knows.
sed -e 's/"ATTRIB_XTOLM_NAME" "block"/"OWN" "block"/' -e '0,/^@face/s/^\(@face:1 [^ ]* [^ ]* [^ ]*\) [^ ]*/\1 #-/' \
    sample.tmx >poor.tmx
"$convert" "$library" poor.tmx again.tmx >out
[ $? -eq 3 ] || complain "a lost face is no success"
grep -q "^next .*again.tmx" out || complain "nobody says what to do"
grep -q "lost parts *1 body" out && grep -q "FACE with NULL geometry" out && grep -q "lost .* OWN$" out || complain "lost in silence: $(cat out)"
rm out
echo precious >other
echo precious >wanted
ln -s nowhere link
mkdir empty
head -c 5000 sample.tmx >cut.tmx
printf 'tmx 1\nentities 0\nend 0\n' >nothing.tmx
before=$(ls -A; md5sum ./*.tmx other)

expect 2 "Usage"
expect 2 "Usage" "$library" a b c
expect 1 "missing.so" missing.so result
expect 1 "missing.tmx: No such file" "$library" missing.tmx result
expect 1 "empty: " "$library" empty result
expect 1 "other: .*no model file" "$library" other result
expect 1 "zero: .*no model file" "$library" /dev/zero result
expect 1 "cut.tmx: " "$library" cut.tmx result
expect 1 "no body that can be converted" "$library" nothing.tmx result
expect 1 "exists already" "$library" sample.tmx other
expect 1 "exists already" "$library" sample.tmx sample.tmx
expect 1 "exists already" "$library" sample.tmx link
expect 1 "exists already" "$library" sample.tmx empty
expect 1 "No such file" "$library" sample.tmx missing/result
expect 1 "other: Not a directory" "$library" sample.tmx other/result
(ulimit -f 8 && expect 1 "result: File too large" "$library" sample.tmx result; exit $failures) || complain "full disk"

# A pipe holds the program while it reads.
mkfifo pipe
start() {
    "$convert" "$library" pipe "$1" >out 2>err &
    exec 3>pipe
}
start result
kill -TERM $!
exec 3>&-
wait $!
judge 143 "cancelled" $? "interrupted"

rm wanted
start wanted
echo precious >wanted
cat sample.tmx >&3
exec 3>&-
wait $!
judge 1 "wanted: File exists" $? "a name taken meanwhile"
[ "$(cat wanted)" = precious ] || complain "written over a file"

rm pipe
program=$assemble
"$assemble" "$library" rack >out || complain "no whole rack"
grep -q "^toy;ball  *100  *#ff8000  *1 .* 2026.83$" out || complain "the part of a foreign format has lost something: $(head -2 out)"
grep -q "#block;block  *1  *#00ff00 " out || complain "names, layers or colours are lost"
rm rack out
expect 2 "Usage" "$library"
expect 1 "exists already" "$library" other
expect 1 "No such file" "$library" missing/result
(ulimit -f 8 && expect 1 "result: File too large" "$library" result; exit $failures) || complain "full disk"
for seconds in 0.03 0.06 0.09 0.12; do # whenever that is: cancelled without a file, or done with a whole one
    timeout --preserve-status -s INT $seconds "$assemble" "$library" result >out 2>err
    code=$?
    [ $code -eq 130 ] || { [ $code -eq 0 ] && rm result; } || complain "interrupted: exit code $code, $(cat err)"
    rm out err
done

[ "$before" = "$(ls -A; md5sum ./*.tmx other)" ] || complain "files have changed: $(ls -lA)"
exit $((failures > 0))
