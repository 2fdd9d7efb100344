import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { createCanvas } from "@napi-rs/canvas";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type KeepPage, MOST_PAGES, MOST_PIXELS, PAGE_WIDTH, TooLarge } from "./pageFiles.ts";

const reader = join(dirname(fileURLToPath(import.meta.resolve("pdfjs-dist/package.json"))), "/");

/** All pictures get the size of the first page, because views expect one size. Other pages are centred in it. */
export async function pagesOfPdf(file: string, keep: KeepPage): Promise<void> {
  const pdf = await getDocument({
    url: file,
    // Data for fonts that are not embedded in the document, and decoders for its pictures.
    cMapUrl: join(reader, "cmaps/"),
    standardFontDataUrl: join(reader, "standard_fonts/"),
    wasmUrl: join(reader, "wasm/"),
    useSystemFonts: true,
    verbosity: 0,
  }).promise;
  if (pdf.numPages > MOST_PAGES) throw new TooLarge();

  const first = (await pdf.getPage(1)).getViewport({ scale: 1 });
  const scale = Math.min(PAGE_WIDTH / first.width, Math.sqrt(MOST_PIXELS / (first.width * first.height)));
  const width = Math.ceil(first.width * scale);
  const height = Math.ceil(first.height * scale);

  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    const own = page.getViewport({ scale: 1 });
    const fitting = Math.min(width / own.width, height / own.height);
    const viewport = page.getViewport({
      scale: fitting,
      offsetX: (width - own.width * fitting) / 2,
      offsetY: (height - own.height * fitting) / 2,
    });
    const canvas = createCanvas(width, height);
    await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise;
    await keep(await canvas.encode("jpeg", 85));
    page.cleanup();
  }
}
