#!/usr/bin/env bash
# What ./run and ./test share: installs the Debian packages that are missing, then builds a release.
#   prepare.sh run     the program and what it needs
#   prepare.sh test    everything
#   prepare.sh install all packages, and no build
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# packages.txt has a section for each purpose; the one for tests is the last.
case ${1:?run or test} in
  run) packages=$(sed '/^# test/,$d; /^#/d' packages.txt) targets=(quorli quorli-server) ;;
  test) packages=$(sed '/^#/d' packages.txt) targets=(all) ;;
  install) packages=$(sed '/^#/d' packages.txt) ;;
esac

installed=$(dpkg-query -W -f '${db:Status-Status} ${Package}\n' $packages 2>/dev/null |
  sed -n 's/^installed //p' || true)
missing=$(grep -vxF "$installed" <<<"$packages" | grep . || true)
if [ -n "$missing" ]; then
  echo "Installing" $missing
  as_root=
  [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root apt-get -q -o DPkg::Lock::Timeout=300 update
  $as_root env DEBIAN_FRONTEND=noninteractive \
    apt-get -q -y -o DPkg::Lock::Timeout=300 install --no-install-recommends $missing
fi

[ "$1" != install ] || exit 0

# CMake can change neither the compiler of a build folder nor its place: one that has come along with a
# copied or moved checkout would build the other checkout.
for folder in build/*/; do
  cache=$folder/CMakeCache.txt
  [ -f "$cache" ] || continue
  place=$(sed -n 's/^CMAKE_CACHEFILE_DIR:INTERNAL=//p' "$cache")
  if ! [ "$place" -ef "$folder" ] || ! grep -q '^CMAKE_CXX_COMPILER:.*clang++-19$' "$cache"; then
    rm -rf "$folder"
  fi
done
# The compiler refuses a precompiled header whose system headers have been upgraded. Those keep the
# dates of their packages, so the build doesn't notice by itself.
[ ! -d build ] || find build -name '*.pch' ! -newer /var/lib/dpkg/status -delete
cmake --preset release --log-level=WARNING >/dev/null
cmake --build --preset release --target "${targets[@]}"
