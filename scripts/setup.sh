# Sourced by run and test: installs what is missing, once for each list of packages.
packages=(
  g++ cmake ninja-build pkg-config ccache
  qt6-base-dev qt6-webengine-dev qt6-webengine-dev-tools qt6-multimedia-dev qt6-image-formats-plugins
  qt6-translations-l10n qt6-gtk-platformtheme
  libgl-dev libcurl4-openssl-dev libssl-dev libjpeg62-turbo-dev
  libgif-dev liblcms2-dev libminizip-dev ca-certificates libgtest-dev libbenchmark-dev
  fonts-noto-cjk xvfb xauth
)
stamp=build/.packages-$(printf '%s\n' "${packages[@]}" | sha256sum | cut -c1-12)

install_packages() {
  [ -e "$stamp" ] && return
  local missing=() name
  for name in "${packages[@]}"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null)" = installed ] || missing+=("$name")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing missing packages: ${missing[*]}"
    local root=()
    if [ "$(id -u)" != 0 ]; then
      command -v sudo >/dev/null || { echo "Please install them as root, then start again." >&2; exit 1; }
      root=(sudo)
    fi
    "${root[@]}" apt-get update -q
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends "${missing[@]}"
  fi
  mkdir -p build
  touch "$stamp"
}

build() {
  local target=$1 log
  [ -e build/release/build.ninja ] || cmake --preset release
  cmake --build --preset release --target "$target"
}
