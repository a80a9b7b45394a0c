#!/bin/sh
# Installs Quorli VERSION, the package that follows below, unless what is there is as new.
set -eu
installed=$(dpkg-query -W -f '${Version}' quorli 2>/dev/null || true)
dpkg --compare-versions VERSION gt "$installed" || exit 1
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
sed '1,/^# PACKAGE$/d' "$0" | head -c SIZE >"$folder/quorli.deb"
pkexec env DEBIAN_FRONTEND=noninteractive apt-get -q -y install "$folder/quorli.deb"
exit
# PACKAGE
