#!/usr/bin/env bash
# Lets ./run start a program of two files, each time with something else wrong in its folder.
set -euo pipefail
kolvane=$(realpath "$(dirname "$0")/../..")
home=$(mktemp -d)
trap 'rm -rf "$home"' EXIT
export HOME=$home QT_QPA_PLATFORM=offscreen LC_ALL=C.UTF-8
mkdir "$home/Kolvane (1)"
cd "$home/Kolvane (1)"
cp -r "$kolvane"/{run,scripts,CMakePresets.json} .
cat >CMakeLists.txt <<'END'
cmake_minimum_required(VERSION 3.25)
project(Kolvane LANGUAGES CXX)
add_library(version STATIC version.cpp)
add_executable(kolvane main.cpp)
target_link_libraries(kolvane version)
set_target_properties(kolvane PROPERTIES RUNTIME_OUTPUT_DIRECTORY app)
END
echo 'int version() { return 1; }' >version.cpp
echo '#include <iostream>
int version();
int main() { std::cout << "version " << version() << "\n"; }' >main.cpp

# After a power cut, files are empty but have their dates.
cut_power() {
  for file in "$@"; do
    touch -r "$file" "$home/date"
    : >"$file"
    touch -r "$home/date" "$file"
  done
}

# These stand in for the system's: all packages but one are there, and apt-get gives the answer of a row. Only the last
# of its calls names the package.
export gone=none answer
dpkg-query() { printf '%s=installed\n' "${packages[@]}" | grep -vx "$gone=installed"; }
dpkg() { :; }
apt-get() { eval "$answer"; }
sleep() { command sleep 0.1; }
sudo() { [[ $1 == -* ]] || "$@"; }
export -f dpkg-query dpkg apt-get sleep sudo

failures=0
user=()
expect() { # what was found, and the line that ./run must print once
  local said
  said=$("${user[@]}" ./run 2>&1) || true
  [ "$(grep -c "$2" <<<"$said")" = 1 ] || {
    printf '%s, but ./run said:\n%s\n' "$1" "$said"
    failures=1
  }
}

./run >"$home/other" 2>&1 &
until [ -e build/lock ]; do sleep 0.01; done
expect "Another start was building" "^version 1$"
wait
grep -q "^version 1$" "$home/other" || { cat "$home/other"; failures=1; }
echo 'int version() { return 2; }' >version.cpp
touch -d 2020-01-01 version.cpp
expect "A newer version was unpacked, with its older date" "^version 2$"
touch -d "+5 hours" CMakeLists.txt version.cpp
expect "Files were from the future" "^version 2$"
touch -d "+5 hours" build/release/.ninja_log
expect "The clock had been wrong in the last build" "^Building"
cut_power build/release/app/kolvane
expect "The program was empty" "^version 2$"
rm build/release/app/kolvane build/release/libversion.a
cut_power build/release/CMakeFiles/version.dir/version.cpp.o
expect "The power had failed in the first build" "^version 2$"
echo 'int version() { return "3"; }' >version.cpp
expect "There was a mistake in the program" "version.cpp:1:.*error"
df() { echo 0; }
export -f df
expect "The build had filled the disk" "^The disk is full"
unset -f df

gone=libgif-dev
echo 'int version() { return 4; }' >version.cpp
answer='[ "${!#}" = "$gone" ]'
expect "A source of packages was dead" "^version 4$"
answer='[ -e free ] || { echo "E: Could not get lock /var/lib/dpkg/lock"; [ "${!#}" != "$gone" ] || touch free; false; }'
expect "The system installed updates" "^version 4$"
answer='echo "dpkg: error: failed to write (No space left on device)"; false'
expect "The disk was full" "^The disk is full"
gone=wl-clipboard
expect "A package that few need couldn't be installed" "^version 4$"
answer='echo "int version() { return 5; }" >version.cpp'
expect "It had been tried before" "^version 4$"
gone=none

mkdir "$home/conda"
for tool in cmake ninja g++ ccache ldd; do ln -s /bin/false "$home/conda/$tool"; done
: >"$home/conda/libstdc++.so.6"
rm build/release/.ninja_log
user=(env PATH="$home/conda:$PATH" LD_LIBRARY_PATH="$home/conda" CXX=clang++ HOME=/dev/null)
expect "conda stood before the system's tools, and ccache couldn't write to the home" "^version 4$"
user=(env -u QT_QPA_PLATFORM -u DISPLAY WAYLAND_DISPLAY=gone)
expect "The session had ended that the display belonged to" "^There is no display"
user=()

chmod -R a+rX "$home"
if setpriv --reuid=65534 --clear-groups test -e "$PWD/run" 2>/dev/null; then # only root can play another user
  user=(setpriv --reuid=65534 --clear-groups)
  sudo() { false; }
  su() { bash -c "$3"; }
  for owner in root games; do
    chown -R $owner build
    expect "The folder build belonged to $owner, and the user can't use sudo" "^su - -c "
    eval "$("${user[@]}" ./run 2>&1 | tail -n 1)"
    expect "Root had run the line" "^version 4$"
  done
fi
chmod -R a-w build
expect "The folder had been copied from a read-only medium" "^version 4$"
user=()

mv "$PWD" "$home/Kolvane[1]"
cd "$home/Kolvane[1]"
expect "The folder's name can't be built in" "Please rename it"
exit $failures
