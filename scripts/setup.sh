# Sourced by run and test: installs what is missing, and builds.
packages=(
  g++ cmake ninja-build pkg-config ccache
  qt6-base-dev qt6-webengine-dev qt6-webengine-dev-tools qt6-multimedia-dev qt6-image-formats-plugins
  qt6-translations-l10n qt6-gtk-platformtheme
  libgl-dev libcurl4-openssl-dev libssl-dev libpsl-dev libjpeg62-turbo-dev
  libgif-dev libicu-dev liblcms2-dev libminizip-dev ca-certificates libgtest-dev libbenchmark-dev dbus-daemon
  fonts-noto-cjk xvfb xauth wl-clipboard
)
log=build/setup.log root=()
trap 'echo; exit 130' INT

# The first of two texts where the system speaks Chinese, else the second.
say() {
  [[ ${LC_ALL:-${LC_MESSAGES:-${LANG:-}}} == zh* ]] && echo "$1" || echo "$2"
}

if [[ $PWD == *[][#\$\;\"\<\>\|]* ]]; then # CMake fails there
  say "文件夹的名字里有 [ ] # 这样的符号，无法编译。请改名后再次启动：$PWD" \
    "Kolvane can't be built in a folder whose name has signs like [ ] #. Please rename it, then start again: $PWD" >&2
  exit 1
fi

# Who can't is told the line that root must run. `sudo -v` wants a password also where sudo does without.
become_root() {
  [ "$(id -u)" = 0 ] || { root=(sudo) && { sudo -n true || sudo -v -p "$(say "准备 Kolvane 需要您的密码：" \
    "To get ready, Kolvane needs your password: ")"; } 2>/dev/null; } || {
    say "您不能使用 sudo。请用管理员 root 的密码运行下面这一行，然后再次启动：" \
      "You can't use sudo. Please run this line with the password of root, then start again:" >&2
    echo "su - -c \"$1\"" >&2
    exit 1
  }
}

[ ! -w . ] || mkdir -p build
if [ ! -e build ] || [ -n "$(find build ! -type l ! -writable -print -quit 2>/dev/null)" ]; then
  take_back="mkdir -p ${PWD@Q}/build; chown -R $UID ${PWD@Q}/build" # from root, after `sudo ./run`
  become_root "$take_back"
  "${root[@]}" sh -c "$take_back" || true
fi
: >"$log"

# Every line goes to the log, which a full disk may cut short. Of some, the sed script makes "Title: 12 %". After
# Ctrl-C, apt finishes what it has begun, and only the loop that reads can say so at once.
with_progress() {
  local line title=""
  "${@:2}" 2>&1 </dev/null | (tee -aip "$log" 2>/dev/null || exit 28) | # the number of "disk full"
    env --ignore-signal=INT sed -un "$1" | {
    [ "$2" != install ] || trap 'say "正在停止。已经开始安装的软件包会先装完，可能需要几分钟。" \
      "Stopping. Packages that are being installed are finished first, which can take minutes."' INT
    while read -r line; do
      [ -t 1 ] && printf '\r\033[K%s' "$line" || [ "${line%:*}" = "$title" ] || echo "${line%:*} …"
      title=${line%:*}
    done
    [ ! -t 1 ] || printf '\r\033[K'
  } || {
    { [ $? = 28 ] || grep -qE "No space left on device|enough free space" "$log"; } &&
      say "磁盘已满。请腾出空间，然后再次启动。" "The disk is full. Please make room, then start again." >&2 ||
      grep -iwE -m 10 'error|E:' "$log" >&2 || tail -n 10 "$log" >&2
    say "失败了。完整的日志在 $PWD/$log" "That failed. The whole log is $PWD/$log" >&2
    return 1
  }
}

# Only the last step must succeed: those before it mend what a full disk or an interrupted start left. While
# somebody else installs packages, as the system does with its updates, apt and dpkg fail at once.
install() {
  until "${root[@]}" bash -c '
    trap "trap - INT; kill -INT \$\$" INT # apt ends as if all were well
    export LC_ALL=C.UTF-8 DEBIAN_FRONTEND=noninteractive PATH=$PATH:/usr/sbin:/sbin
    apt="apt-get install -y --no-install-recommends -o APT::Status-Fd=1 -o Dpkg::Options::=--force-confold"
    dpkg --force-confold --configure -a
    apt-get update
    $apt --no-remove --fix-broken
    $apt --no-remove --reinstall $(dpkg-query -Wf "\${db:Status-Eflag} \${binary:Package}\n" | sed -n "s/^reinstreq //p")
    $apt "$@"' install "$@"; do
    sleep 3 # the log has all lines by then
    grep -qE 'Could not get lock|#db-lock' "$log" || return 1
    : >"$log"
  done
}

install_packages() {
  local missing
  mapfile -t missing < <(printf '%s=installed\n' "${packages[@]}" |
    grep -vxFf <(dpkg-query -Wf '${Package}=${db:Status-Status}\n') | cut -d= -f1)
  [ ${#missing[@]} -gt 0 ] || return 0
  [ -e build/release ] ||
    say "第一次启动大约需要 7 分钟，会下载 0.5 GB，占用 2 GB 磁盘空间。以后只需几秒钟。" \
      "The first start takes about 7 minutes, loads 0.5 GB and needs 2 GB on the disk. Later ones take seconds."
  [ "${missing[*]}" != wl-clipboard ] || (become_root "") 2>/dev/null || return 0 # Only KDE under Wayland needs it.
  become_root "apt-get update; apt-get install -y --no-install-recommends ${missing[*]}"
  with_progress "s/^dlstatus:[^:]*:\([0-9]*\).*/$(say 正在下载软件包 "Loading packages"): \1 %/p
                 s/^pmstatus:[^:]*:\([0-9]*\).*/$(say 正在安装软件包 "Installing packages"): \1 %/p
                 s/.*\(Could not get lock\|#db-lock\).*/$(say 等待系统完成更新 "Waiting for the system's updates")/p" \
    install "${missing[@]}" || [ "${missing[*]}" = wl-clipboard ]
}

sources() { # those that pass the tests of `find`
  find . \( -path ./build -o -name '.?*' \) -prune -o -type f \( "$@" \)
}

# The build knows the folder that it was made for. Archives carry the release's dates, so what was unpacked since
# the last build looks older than it: only ctime tells. A build from the future, which a wrong clock has made, would
# hide later changes.
is_of_these_sources() {
  local built=build/release/.ninja_log
  [ -e "$built" ] && [ ! "$built" -nt "$log" ] &&
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' build/release/CMakeCache.txt)" -ef . ] &&
    [ -z "$(sources -cnewer "$built" ! -newer "$built" -print -quit)" ]
}

# A build from nothing leaves the program, which the launcher starts, until there is a new one. ccache finds again
# what was compiled.
build() {
  flock -n 9 || {
    say "另一个窗口正在编译，完成后自动继续。" "Another start is building. This goes on when it is done."
    flock 9 || true
  }
  touch "$log" # Its date is the time to which others are compared.
  export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1 NINJA_STATUS="[%p] "
  # A wrong clock, or an archive from another time zone, leaves sources from the future. They would never count as
  # built, and the build would fail.
  sources \( -newer "$log" -o -cnewer "$log" \) -exec touch {} + || true
  is_of_these_sources || {
    mkdir -p build/release
    find build/release -type f ! -name kolvane -delete
    with_progress "" cmake --preset release || return
  }
  with_progress "/Re-checking/!s/^\[ *\([0-9]*\)%.*/$(say 正在编译 Building): \1 %/p" \
    cmake --build --preset release --target "$1"
} 9>build/lock
