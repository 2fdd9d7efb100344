import { afterAll, afterEach } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { cleanUp } from "./app.ts";

// Pointer, focus and clipboard belong to a display: files that run side by side need one each.
const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;

afterEach(cleanUp);
afterAll(display.stop);
