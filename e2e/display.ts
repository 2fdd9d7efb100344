import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";

/** All tests share one display of their own: no window appears on the developer's. */
export default async function setup() {
  const display = await startVirtualDisplay();
  process.env.DISPLAY = display.name;
  return display.stop;
}
