/** Sets the environment of all clients of a test worker. Its display ends with the worker. */
import { inject } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { PROGRAMS } from "./programs.ts";

// Each worker has a display of its own, because pointer, focus and clipboard belong to the display.
const { name, manager } = await startVirtualDisplay();
process.env.DISPLAY = name;
process.env.TMPDIR = inject("runFolder");
process.env.PATH = `${PROGRAMS}:${process.env.PATH}`;
// Without a bus, no notice or dialog reaches the desktop of the person who runs the tests. The client shows notices in
// its own window then.
process.env.DBUS_SESSION_BUS_ADDRESS = "unix:path=/nowhere";
// Preparing windows in advance takes a third of the start. Tests that need it use `WITH_RESERVE`.
process.env.KELVO_RESERVE = "none";

/** Runs `action` while the window manager answers nothing, as on a busy machine. */
export async function whileManagerIsBusy(action: () => Promise<unknown>): Promise<void> {
  manager.kill("SIGSTOP");
  await action().finally(() => manager.kill("SIGCONT"));
}
