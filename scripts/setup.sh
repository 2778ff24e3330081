# Sourced by run and test: installs what is missing, and builds.
packages=(
  g++ cmake ninja-build pkg-config ccache
  qt6-base-dev qt6-webengine-dev qt6-webengine-dev-tools qt6-multimedia-dev qt6-image-formats-plugins
  qt6-translations-l10n qt6-gtk-platformtheme
  libgl-dev libcurl4-openssl-dev libssl-dev libpsl-dev libjpeg62-turbo-dev
  libgif-dev libicu-dev liblcms2-dev libminizip-dev ca-certificates libgtest-dev libbenchmark-dev dbus-daemon
  fonts-noto-cjk xvfb xauth wl-clipboard
)
log=build/setup.log
mkdir -p build
: >"$log"
trap 'echo; exit 130' INT

# The first of two texts where the system speaks Chinese, else the second.
say() {
  case ${LC_ALL:-${LC_MESSAGES:-${LANG:-}}} in
    zh*) echo "$1" ;;
    *) echo "$2" ;;
  esac
}

if [[ $PWD == *[][#\$\;\"\<\>\|]* ]]; then # CMake fails there
  say "文件夹的名字里有 [ ] # 这样的符号，无法编译。请改名后再次启动：$PWD" \
    "Kolvane can't be built in a folder whose name has signs like [ ] #. Please rename it, then start again: $PWD" >&2
  exit 1
fi

# Every line goes to the log; of those that tell a percentage, the sed script makes "Title: 12".
with_progress() {
  local percentages=$1 line title=""
  shift
  "$@" 2>&1 | tee -a "$log" | sed -un "$percentages" | {
    while read -r line; do
      if [ -t 1 ]; then
        printf '\r\033[K%s %%' "$line"
      elif [ "${line%:*}" != "$title" ]; then
        title=${line%:*}
        echo "$title …"
      fi
    done
    [ ! -t 1 ] || printf '\r\033[K'
  } || {
    grep -iwE -m 10 'error|E:' "$log" >&2 || tail -n 10 "$log" >&2
    say "失败了。完整的日志在 $PWD/$log" "That failed. The whole log is $PWD/$log" >&2
    exit 1
  }
} 3>&1

# While somebody else installs packages, as the system does with its updates, apt and dpkg fail at once. They
# then name the lock and who holds it.
when_free() {
  until "${root[@]}" "$@" 3>&-; do
    sleep 3 # the log has all lines by then
    grep -qE '^E: .*/lock[^(]*[0-9]|#db-lock' "$log" || return 1
    [ -n "$told" ] || say "系统正在安装更新，完成后自动继续。" \
      "The system installs updates. This goes on when they are done." >&3
    told=yes
    : >"$log"
  done
}

install() {
  local told=""
  when_free dpkg --configure -a && # what an interrupted start left
    when_free apt-get update &&
    when_free env DEBIAN_FRONTEND=noninteractive \
      apt-get install -y --no-install-recommends -o APT::Status-Fd=1 "$@"
}

install_packages() {
  local missing=() name root=() there
  there=$(dpkg-query -W -f='${Package}=${db:Status-Status}\n' "${packages[@]}" 2>/dev/null || true)
  for name in "${packages[@]}"; do
    grep -qxF "$name=installed" <<<"$there" || missing+=("$name")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    if [ -e build/release ]; then
      say "缺少一些软件包，现在安装。" "Some packages are missing. They are installed now."
    else
      say "第一次启动大约需要 7 分钟，会下载 0.5 GB，占用 2 GB 磁盘空间。以后只需几秒钟。" \
        "The first start takes about 7 minutes, loads 0.5 GB and needs 2 GB on the disk. Later ones take seconds."
    fi
    if [ "$(id -u)" != 0 ]; then
      root=(sudo)
      { command -v sudo >/dev/null && sudo -v; } || {
        say "您不能使用 sudo。请用管理员 root 的密码运行下面这一行，然后再次启动：" \
          "You can't use sudo. Please run this line with the password of root, then start again:" >&2
        echo "su - -c \"apt-get update && apt-get install -y --no-install-recommends ${missing[*]}\"" >&2
        exit 1
      }
    fi
    with_progress "s/^dlstatus:[^:]*:\([0-9]*\).*/$(say 正在下载软件包 "Loading packages"): \1/p
                   s/^pmstatus:[^:]*:\([0-9]*\).*/$(say 正在安装软件包 "Installing packages"): \1/p" \
      install "${missing[@]}"
  fi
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
    with_progress "" cmake --preset release
  }
  with_progress "/Re-checking/!s/^\[ *\([0-9]*\)%.*/$(say 正在编译 Building): \1/p" \
    cmake --build --preset release --target "$1"
} 9>build/lock
