# For tools/view and tools/walk: builds the targets in $targets quietly, and leaves the folder with the
# programs in $bin. Who has made a debug build gets that one, since it compiles faster.
preset=release
[ ! -f build/debug/build.ninja ] || preset=debug
bin=build/$preset/bin
mkdir -p build/view
[ -f build/$preset/build.ninja ] || cmake --preset $preset --log-level=WARNING >/dev/null
nice cmake --build --preset $preset --target $targets >build/view/build.log 2>&1 || {
  grep -E '(error|warning):' build/view/build.log
  exit 1
}
