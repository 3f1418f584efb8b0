# shellcheck shell=bash
# What the scripts share. Sourced, not run.

set -euo pipefail

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

asks_for_help() {
  local argument
  for argument; do
    case $argument in -h | --help) return 0 ;; esac
  done
  return 1
}

# explain_script [ARGUMENT...] prints the head of the script that runs and exits, if the arguments ask
# for help. So does answer_help FILE [ARGUMENT...] with a program's usage text.
explain_script() {
  if asks_for_help "$@"; then
    sed -n -e '1d' -e '/^#/!q' -e 's/^# \{0,1\}//p' "$0"
    exit
  fi
}
answer_help() {
  local usage=$1
  shift
  if asks_for_help "$@"; then
    sed -e 's/^R"(//' -e '/^)"$/d' "$root/$usage"
    exit
  fi
}

# What one script needs besides.
more_packages=()

listed_packages() {
  printf '%s\n' "${more_packages[@]}" |
    sed -e 's/#.*//' -e '/^\s*$/d' "$root/scripts/packages.txt" -
}

missing_packages() {
  local installed
  installed=$(dpkg-query --show --showformat '${db:Status-Status} ${Package}\n' |
    sed -n 's/^installed //p')
  listed_packages | grep --invert-match --line-regexp --fixed-strings "$installed" || true
}

# Elsewhere than on Debian, names the packages before the first build and hopes for the best.
install_packages() {
  if ! command -v apt-get >/dev/null; then
    [ -d "$root/build" ] ||
      echo "Duvi needs this system's counterparts of these Debian packages:" $(listed_packages) >&2
    return
  fi

  local missing as_root=()
  missing=$(missing_packages)
  [ -n "$missing" ] || return 0
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  echo "Installing:" $missing
  apt_get update
  apt_get install --no-install-recommends $missing
}

# Waits for its turn, since a desktop looks for updates by itself.
apt_get() {
  local errors waiting=
  until errors=$("${as_root[@]}" env LC_ALL=C DEBIAN_FRONTEND=noninteractive \
    apt-get -qq "$@" 2>&1 >&3); do
    case $errors in
      *"Could not get lock"*) ;;
      *) echo "$errors" >&2; return 1 ;;
    esac
    [ "$waiting" ] || echo "Waiting for another program that is installing packages ..."
    waiting=yes
    sleep 1
  done 3>&1
  [ -z "$errors" ] || echo "$errors" >&2
}

# build PRESET [TARGET...] builds into build/PRESET; with no target, everything.
build() {
  local preset=$1
  shift
  install_packages
  [ -f "$root/build/$preset/build.ninja" ] || cmake -S "$root" --preset "$preset"
  cmake --build "$root/build/$preset" --target "${@:-all}"
}
