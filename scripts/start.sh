#!/bin/sh
# On a Wayland desktop a virtual display is no replacement, because the person would never see the window.
if [ -z "$DISPLAY" ] && [ -n "$WAYLAND_DISPLAY" ]; then
  echo "This Wayland desktop lacks XWayland, which the client needs. Install the package xwayland, then sign in to the desktop anew." >&2
  exit 1
fi
# If several clients are started at once on a new machine, the first one installs and the others wait for the lock.
# `exec` replaces this shell by the client, which then gets signals directly and sets the exit code.
flock . node scripts/prepare.mjs start || exit
if [ -n "$DISPLAY" ]; then
  exec node_modules/.bin/node src/main/main.js "$@"
else
  exec node_modules/.bin/node scripts/onVirtualDisplay.ts node_modules/.bin/node src/main/main.js "$@"
fi
