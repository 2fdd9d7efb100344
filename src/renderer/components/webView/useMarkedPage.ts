import { ref, watch } from "vue";
import { COLOUR, FONT, useWatermark, type Watermark } from "../../store/watermark.ts";
import type { WebViewHandle } from "./webPage.ts";

/** Draws the organisation's watermark inside a foreign page, because nothing transparent can lie above it. */
export function useMarkedPage(view: () => WebViewHandle | null, wantsMark = false) {
  /** The page wants the watermark, whatever the settings say. */
  const isWanted = ref(wantsMark);
  const mark = useWatermark("webPages", isWanted);

  async function draw(): Promise<void> {
    const args = JSON.stringify([mark.value ?? null, { font: FONT, fill: COLOUR }]);
    await view()
      ?.runApart(`(${layOver})(...${args})`)
      .catch(() => {}); // the page is gone; the next document gets its watermark when it is loaded
  }

  watch(mark, draw);
  return {
    isWanted,
    /** Draws the watermark in a document that has none yet. */
    async draw(): Promise<void> {
      if (mark.value) await draw();
    },
  };
}

/**
 * Runs inside the foreign page, so it may not use anything defined outside. The texts are written there, because many
 * sites forbid their pages to load pictures from elsewhere. They name the person, so the page's scripts must not be able
 * to read them.
 */
function layOver(mark: Watermark | null, { font, fill }: { font: string; fill: string }): void {
  const name = "kelvo-watermark";
  document.querySelector(name)?.remove();
  if (!mark) return;
  function make(tag: string, attributes: Record<string, string | number>, ...content: (Node | string)[]): Element {
    const element = document.createElementNS("http://www.w3.org/2000/svg", tag);
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
    element.append(...content);
    return element;
  }
  const { width, height } = mark;
  const tile = { id: "tile", width, height, patternUnits: "userSpaceOnUse", patternTransform: "rotate(-20)" };
  const texts = mark.texts.map(({ text, x, y }) => make("text", { x, y, fill, "dominant-baseline": "central" }, text));
  const area = { width: "100%", height: "100%" };
  const layer = document.createElement(name);
  layer.ariaHidden = "true";
  layer.style.cssText = `all: initial; position: fixed; inset: 0; z-index: 2147483647; overflow: hidden;
    pointer-events: none; user-select: none; font: ${font}`;
  layer
    .attachShadow({ mode: "closed" })
    .append(make("svg", area, make("pattern", tile, ...texts), make("rect", { ...area, fill: "url(#tile)" })));
  document.documentElement.append(layer);
}
