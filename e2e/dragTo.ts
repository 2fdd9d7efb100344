/** Drags elements of a page with the display's own pointer. */
import type { Locator } from "playwright-core";
import type { Point } from "../src/bridge/geometry.ts";
import { drag, movePointer } from "./input.ts";

/** The position of the element's middle on the display. */
export async function onScreen(piece: Locator): Promise<Point> {
  await piece.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await piece.boundingBox())!;
  const window = await piece.page().evaluate(() => ({ x: screenX, y: screenY }));
  return { x: window.x + x + width / 2, y: window.y + y + height / 2 };
}

/** Drags to this place and waits there until the program below has accepted the data. */
export async function dragTo(piece: Locator, place: Locator) {
  const page = place.page();
  await place.evaluate((element) => {
    element.dataset.overs = "0";
    element.addEventListener("dragover", () => {
      element.dataset.overs = String(Number(element.dataset.overs) + 1);
    });
  });
  const [from, to] = [await onScreen(piece), await onScreen(place)];
  await drag(from, to, async () => {
    for (let step = 0; Number(await place.getAttribute("data-overs")) < 5; step++) {
      await movePointer({ x: to.x + (step % 2), y: to.y });
      await page.evaluate(() => new Promise(requestAnimationFrame));
    }
  });
}
