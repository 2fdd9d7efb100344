import { once } from "node:events";
import { createConnection } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { startVirtualDisplay } from "./virtualDisplay.ts";

/** A program's first words to a display: order of bytes, version, and no secret. */
const HELLO = Buffer.from("l\0\x0b\0\0\0\0\0\0\0\0\0");

/** Whether the display lets a program in. */
async function isOpen(display: string): Promise<boolean> {
  const connection = createConnection(`/tmp/.X11-unix/X${display.slice(1)}`);
  connection.write(HELLO);
  const [answer] = await once(connection, "data");
  connection.destroy();
  return answer[0] === 1;
}

// Only root can try it as somebody else.
test.runIf(process.getuid?.() === 0)("a virtual display is open to its user alone", async () => {
  const { name, stop } = await startVirtualDisplay();
  onTestFinished(stop);
  expect(await isOpen(name)).toBe(true);
  process.seteuid?.("nobody");
  onTestFinished(() => process.seteuid?.("root"));
  expect(await isOpen(name)).toBe(false);
});
