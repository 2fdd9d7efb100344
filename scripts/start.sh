#!/bin/sh
# The shell gives way to the client, so signals and the exit code need nobody in between.
# The lock lets several clients be started at once on a new machine: the first one installs, the others wait.
flock . node scripts/prepare.mjs pages || exit
if [ -n "$DISPLAY" ]; then
  exec node_modules/.bin/node src/main/main.js "$@"
else
  exec node_modules/.bin/node scripts/onVirtualDisplay.ts node_modules/.bin/node src/main/main.js "$@"
fi
