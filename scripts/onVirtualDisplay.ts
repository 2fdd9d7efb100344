/** Runs a command on a virtual display that ends with it. */
import { spawn } from "node:child_process";
import { constants } from "node:os";
import { startVirtualDisplay } from "./virtualDisplay.ts";

const [program, ...args] = process.argv.slice(2);
if (!program) throw new Error("Which command?");
const display = await startVirtualDisplay();
console.error(`This machine has no display: the client runs on a virtual one, ${display.name}.`);

const command = spawn(program, args, { stdio: "inherit", env: { ...process.env, DISPLAY: display.name } });
// With a handler, these signals no longer end this process. It passes them on and lives until the
// command has exited, so the display still gets stopped.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => command.kill(signal));
command.on("exit", async (code, signal) => {
  await display.stop();
  // A command that a signal ended has no code. SIGTERM is 15, so it gives 143, as in a shell.
  process.exit(code ?? 128 + constants.signals[signal ?? "SIGTERM"]);
});
