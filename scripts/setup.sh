# Sourced by run and test: installs what is missing, and builds.
packages=(
  g++ cmake ninja-build pkg-config ccache
  qt6-base-dev qt6-webengine-dev qt6-webengine-dev-tools qt6-multimedia-dev qt6-image-formats-plugins
  libgl-dev libcurl4-openssl-dev libssl-dev libpsl-dev libjpeg62-turbo-dev
  libgif-dev libicu-dev liblcms2-dev libminizip-dev ca-certificates libgtest-dev libbenchmark-dev dbus-daemon
  qt6-translations-l10n qt6-gtk-platformtheme fonts-noto-cjk xvfb xauth wl-clipboard
)
log=build/setup.log
trap 'echo; exit 130' INT

# Debian's own tools and libraries come before those of conda, Homebrew or another Qt.
users_path=$PATH PATH=/usr/sbin:/usr/bin:/sbin:/bin:$PATH
[ -z "${LD_LIBRARY_PATH:-}" ] || LD_LIBRARY_PATH=/usr/lib/$(uname -m)-linux-gnu:$LD_LIBRARY_PATH

say() { # the first of two texts where the system speaks Chinese, else the second
  if [[ ${LC_ALL:-${LC_MESSAGES:-${LANG:-}}} == zh* ]]; then echo "$1"; else echo "$2"; fi
}

if [[ $PWD == *[][#\$\;\"\<\>\|]* ]]; then # CMake fails there
  say "文件夹的名字里有 [ ] # 这样的符号，无法编译。请改名后再次启动：$PWD" \
    "Kolvane can't be built in a folder whose name has signs like [ ] #. Please rename it, then start again: $PWD" >&2
  exit 1
fi

# Who can't is told the line that root must run. `sudo -v` wants a password also where sudo does without.
become_root() {
  if [ $UID != 0 ] && ! sudo -n true 2>/dev/null &&
    ! sudo -v -p "$(say "准备 Kolvane 需要您的密码：" "To get ready, Kolvane needs your password: ")" 2>/dev/null; then
    say "不能用 sudo 时，请用 root 的密码运行，然后再次启动：" "Without sudo, run this with the password of root, then start again:" >&2
    echo "su - -c ${1@Q}" >&2
    exit 1
  fi
}
[ $UID != 0 ] || sudo() { "$@"; } # which root may not have

# A copy from a read-only medium can't be written to, nor can what another user has built, as root does in `sudo ./run`.
{ chmod u+w .; mkdir -p build/release; chmod -R u+w build; } 2>/dev/null || true
if [ ! -e build/release ] || [ -n "$(find build ! -user $UID ! -writable -print -quit 2>/dev/null)" ]; then
  printf -v take_back "mkdir -p %q; chown -R $UID %q" "$PWD/build/release" "$PWD/build"
  become_root "$take_back"
  sudo bash -c "$take_back"
fi
: >"$log"

# Every line goes to the log, which `tee` can't write on a full disk, where ccache fails without a word. Of some, the
# sed script makes "Title: 12 %". After Ctrl-C, apt finishes what it has begun, and only the loop can say so at once.
with_progress() {
  local line title=""
  "${@:2}" 2>&1 </dev/null | tee -aip "$log" 2>/dev/null | env --ignore-signal=INT sed -un "$1" | {
    [ "$2" = cmake ] || trap 'say "正在停止，可能需要几分钟。" "Stopping. This can take minutes."' INT
    while read -r line; do
      if [ -t 1 ]; then printf '\r\033[K%s' "$line"; fi
      if [ ! -t 1 ] && [ "${line%:*}" != "$title" ]; then echo "${line%:*} …"; fi
      title=${line%:*}
    done
    [ ! -t 1 ] || printf '\r\033[K'
  } || {
    if [ "${PIPESTATUS[1]}" != 0 ] || [ "$(df -k --output=avail build | tail -n 1)" -lt 100000 ] ||
      grep -qE "No space left on device|enough free space" "$log"; then
      say "磁盘已满。请腾出空间，然后再次启动。" "The disk is full. Please make room, then start again."
    elif grep -qE "^E: Unable to (locate|fetch)" "$log"; then
      say "无法下载软件包。请检查网络和 apt 的软件源。" "Packages can't be loaded. Please check the network and apt's sources."
    else
      grep -iwE -m 10 'error|E:' "$log" || tail -n 10 "$log"
      say "失败了。完整的日志在 $PWD/$log" "That failed. The whole log is $PWD/$log"
    fi
    exit 1
  } >&2
}

# Only the last step must succeed: those before it mend what a full disk or an interrupted start left. While somebody
# else installs packages, as the system does with its updates, apt and dpkg fail at once, and all steps are repeated.
load_packages() {
  become_root "apt-get update; apt-get install -y --no-install-recommends $*"
  with_progress "s/^dlstatus:[^:]*:\([0-9]*\).*/$(say 正在下载软件包 "Loading packages"): \1 %/p
                 s/^pmstatus:[^:]*:\([0-9]*\).*/$(say 正在安装软件包 "Installing packages"): \1 %/p
                 s/.*Could not get lock.*/$(say 等待系统完成更新 "Waiting for the system's updates")/p" sudo bash -c '
    trap "trap - INT; kill -INT \$\$" INT # apt ends as if all were well
    export LC_ALL=C.UTF-8 DEBIAN_FRONTEND=noninteractive
    apt="apt-get install -y --no-install-recommends -o APT::Status-Fd=1 -o Dpkg::Options::=--force-confold"
    until
      dpkg --force-confold --configure -a
      apt-get update
      $apt --no-remove --fix-broken
      $apt --no-remove --reinstall $(dpkg-query -Wf "\${binary:Package} \${Status}\n" | sed -n "s/ .*reinstreq.*//p")
      $apt "$@"
    do
      sleep 3 # the log has all lines by then
      grep -qE "Could not get lock|#db-lock" "$0" || exit 1
      : >"$0"
    done' "$log" "$@"
}

install_packages() {
  local missing
  mapfile -t missing < <(printf '%s=installed\n' "${packages[@]}" |
    grep -vxFf <(dpkg-query -Wf '${Package}=${db:Status-Status}\n') | cut -d= -f1)
  if [ "${missing[*]}" = wl-clipboard ]; then # Only KDE under Wayland needs it, so nobody is asked twice.
    if mkdir build/asked; then (load_packages wl-clipboard) || true; fi 2>/dev/null
  elif [ ${#missing[@]} -gt 0 ]; then
    [ -e build/release/.ninja_log ] || say "第一次启动大约需要 7 分钟，会下载 0.5 GB，占用 2 GB 磁盘空间。以后只需几秒钟。" \
      "The first start takes about 7 minutes, loads 0.5 GB and needs 2 GB on the disk. Later ones take seconds."
    load_packages "${missing[@]}"
  fi
}

sources() { # those that pass the tests of `find`
  find . \( -path ./build -o -name '.?*' \) -prune -o -type f \( "$@" \)
}

# A build works only in its own folder. Archives carry the release's dates, so what was unpacked since the last build
# looks older than it: only ctime tells. A build from the future, made with a wrong clock, would hide later changes.
is_of_these_sources() {
  local built=build/release/.ninja_log
  [ -e "$built" ] && [ ! "$built" -nt "$log" ] &&
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' build/release/CMakeCache.txt)" -ef . ] &&
    [ -z "$(sources -cnewer "$built" ! -newer "$built" -print -quit)" ]
}

# Of the user's environment, a build sees only what ccache reads, and where temporary files go. Without a folder to
# write to, ccache fails, and a compiler fails without 0.5 GB of memory.
cmake() {
  local kept cache compilers
  { cache=$(ccache -k cache_dir) && mkdir -p "$cache" &&
    [ -z "$(find "$cache/" -maxdepth 2 -type d ! -writable -print -quit)" ]; } 2>/dev/null ||
    export CCACHE_DIR=$PWD/build/ccache
  mapfile -td "" kept < <(env -0 | grep -azE "^(HOME=|TMPDIR=|XDG_C|CCACHE_)")
  compilers=$(awk -v cores="$(env -i nproc)" '/^MemAvailable/ {
    n = int($2 / 500000); print n < 1 ? 1 : n < cores ? n : cores }' /proc/meminfo)
  env -i "${kept[@]}" PATH=/usr/bin:/bin LANG=C.UTF-8 CXX=g++ CCACHE_BASEDIR="$PWD" CCACHE_NOHASHDIR=1 \
    NINJA_STATUS="[%p] " CMAKE_BUILD_PARALLEL_LEVEL="$compilers" cmake "$@"
}

# A build from nothing leaves the program, which the launcher starts, until there is a new one. ccache finds again
# what was compiled.
build() {
  flock -n 9 || say "另一个窗口正在编译，完成后自动继续。" "Another start is building. This goes on when it is done."
  flock 9 || true
  touch "$log" # Its date is the time to which others are compared.
  # Sources from the future, left by a wrong clock or an archive from another time zone, would never count as built.
  sources \( -newer "$log" -o -cnewer "$log" \) -exec touch {} + || true
  is_of_these_sources || {
    find build/release -type f ! -name kolvane -delete
    with_progress "" cmake --preset release
  }
  with_progress "/Re-checking/!s/^\[ *\([0-9]*\)%.*/$(say 正在编译 Building): \1 %/p" \
    cmake --build --preset release --target "$1"
} 9>build/lock
