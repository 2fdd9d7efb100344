import { expect, test } from "vitest";
import { onScreen } from "./dragTo.ts";
import { click, drag, holdingClicks, movePointer } from "./input.ts";
import { atSignIn } from "./situations.ts";

/** What happens while the left button is down on the word of the first row. */
const cases = [
  { when: "its row moves away", change: "addRow", clicked: ["word first"] },
  { when: "its row is taken out and put back elsewhere", change: "lastRow", clicked: ["word first"] },
  { when: "it moves within its row", change: "shift", clicked: ["word first"] },
  { when: "it is drawn anew within its row", change: "redraw", clicked: ["word first"] },
  { when: "its row is drawn anew", change: "redrawAll", clicked: [] },
  { when: "its row moves away, disabled", change: "disable", clicked: [] },
  { when: "its row moves away while text is being selected", change: "addRow", by: 40, clicked: [] },
] as const;

test("a click counts once for the pressed element, also if that has moved, but not after a drag", async () => {
  const { page } = await atSignIn();
  for (const { when, change, clicked, ...more } of cases) {
    await page.evaluate(() => {
      const place = document.createElement("div");
      place.id = "place";
      place.style.cssText = "position: fixed; inset: 0; z-index: 9999; background: white";
      const row = '<button style="display: block; height: 60px; width: 200px; text-align: left; user-select: text">';
      place.innerHTML = `${row}<span style="display: inline-block; width: 100px">word</span></button>${row}other</button>`;
      place.firstElementChild!.id = "first";
      place.dataset.clicked = "";
      place.addEventListener("click", ({ target }) => {
        const row = (target as Element).closest("button");
        if (row) place.dataset.clicked += `${(target as Element).textContent} ${row.id},`;
      });
      document.body.append(place);
    });
    const place = page.locator("#place");
    const from = await onScreen(page.locator("#first span"));
    await drag(from, { x: from.x + ("by" in more ? more.by : 0), y: from.y }, () =>
      page.evaluate((change) => {
        const first = document.getElementById("first") as HTMLButtonElement;
        if (change === "shift") (first.firstElementChild as HTMLElement).style.marginLeft = "100px";
        else if (change === "lastRow") first.parentElement!.append(first);
        else if (change === "redraw") first.replaceChildren(first.firstElementChild!.cloneNode(true));
        else if (change === "redrawAll") first.replaceWith(first.cloneNode(true));
        else first.before(document.createElement("p"), first.nextElementSibling!);
        first.disabled = change === "disable";
      }, change),
    );
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
    const heard = (await place.getAttribute("data-clicked"))!.split(",").filter(Boolean);
    expect({ when, heard }).toEqual({ when, heard: clicked });
    await place.evaluate((element) => element.remove());
  }
});

test("a click counts although the pointer moves on before the desktop reports it", async () => {
  const { page } = await atSignIn();
  await page.evaluate(() => {
    const button = document.createElement("button");
    button.id = "late";
    button.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 60px; height: 60px; z-index: 9999";
    button.addEventListener("click", () => button.append("clicked "));
    document.body.append(button);
  });
  const button = page.locator("#late");
  const at = await onScreen(button);
  await holdingClicks(async () => {
    await click(at);
    await movePointer({ x: at.x + 100, y: at.y + 100 });
  });
  await expect.poll(() => button.textContent()).toBe("clicked ");
});
