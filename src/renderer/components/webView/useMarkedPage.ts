import { ref, watch } from "vue";
import { useWatermark, type Watermark } from "../../store/watermark.ts";
import type { WebViewHandle } from "./webPage.ts";

/** Draws the organisation's watermark inside a foreign page, because nothing transparent can lie above it. */
export function useMarkedPage(view: () => WebViewHandle | null, wantsMark = false) {
  /** The page wants the watermark, whatever the settings say. */
  const isWanted = ref(wantsMark);
  const mark = useWatermark("webPages", isWanted);

  async function draw(): Promise<void> {
    const drawn = mark.value;
    const picture = drawn && (await copyOf(drawn.address));
    const args = JSON.stringify(picture ? { ...drawn, address: picture } : null);
    await view()
      ?.run(`(${layOver})(${args})`)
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

/** A copy as a data address, because foreign pages cannot load the host's files. */
async function copyOf(address: string): Promise<string> {
  const image = new Image();
  image.src = address;
  await image.decode();
  const canvas = document.createElement("canvas");
  canvas.width = image.naturalWidth;
  canvas.height = image.naturalHeight;
  canvas.getContext("2d")!.drawImage(image, 0, 0);
  return canvas.toDataURL();
}

/** Runs inside the foreign page, so it may not use anything defined outside. */
function layOver(mark: Watermark | null): void {
  const name = "kelvo-watermark";
  document.querySelector(name)?.remove();
  if (!mark) return;
  const layer = document.createElement(name);
  layer.style.cssText =
    "all: initial; position: fixed; inset: 0; z-index: 2147483647; overflow: hidden; pointer-events: none";
  const pattern = document.createElement("div");
  // Large enough to cover all corners when it is turned by 20 degrees.
  pattern.style.cssText = `position: absolute; top: 50%; left: 50%; width: calc(94vw + 35vh); height: calc(35vw + 94vh);
    transform: translate(-50%, -50%) rotate(-20deg); background: url("${mark.address}") 0 0 / ${mark.width}px ${mark.height}px`;
  layer.append(pattern);
  document.documentElement.append(layer);
}
