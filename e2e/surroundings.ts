/** What the clients of one worker inherit. The display ends with the worker. */
import { inject } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { PROGRAMS } from "./programs.ts";

// Pointer, focus and clipboard belong to a display: workers that run side by side need one each.
process.env.DISPLAY = (await startVirtualDisplay()).name;
process.env.TMPDIR = inject("runFolder");
process.env.PATH = `${PROGRAMS}:${process.env.PATH}`;
// No notice or dialog reaches the desktop of whoever runs the tests: the client's own window shows its notices then.
process.env.DBUS_SESSION_BUS_ADDRESS = "unix:path=/nowhere";
// Windows that wait to be used are a third of what a start costs. Tests that are about them begin `WITH_RESERVE`.
process.env.KELVO_RESERVE = "none";
