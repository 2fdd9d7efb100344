#!/bin/sh
# Somebody sits before this display: a window on a virtual one would never be seen.
if [ -z "$DISPLAY" ] && [ -n "$WAYLAND_DISPLAY" ]; then
  echo "This Wayland desktop lacks XWayland, which the client needs. Install the package xwayland, then sign in to the desktop anew." >&2
  exit 1
fi
# The shell gives way to the client, so signals and the exit code need nobody in between.
# The lock lets several clients be started at once on a new machine: the first one installs, the others wait.
flock . node scripts/prepare.mjs pages || exit
if [ -n "$DISPLAY" ]; then
  exec node_modules/.bin/node src/main/main.js "$@"
else
  exec node_modules/.bin/node scripts/onVirtualDisplay.ts node_modules/.bin/node src/main/main.js "$@"
fi
