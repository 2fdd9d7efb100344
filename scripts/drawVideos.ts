/**
 * Draws the videos of the sample organisation and a preview picture for each:
 * `node_modules/.bin/node scripts/drawVideos.ts`. The files are kept in the repository, so this is needed only after a
 * change in this file.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { fileOfPackage } from "./fileOfPackage.ts";

const MUXER = "webm-muxer@5.1.4";
const FOLDER = "src/engine/message/videos";

const videos = [
  { name: "sunrise", width: 640, height: 360, seconds: 6, sky: ["#2b3a5e", "#f4b98a"], hills: "#3f5a7d" },
  { name: "summit", width: 360, height: 640, seconds: 4, sky: ["#7fb4cf", "#eef6f4"], hills: "#3c6f6a" },
];
type Video = (typeof videos)[number];

/**
 * Chromium doesn't start as root with its sandbox on. Platforms without user ids have no getuid,
 * hence the optional call.
 */
const browser = await chromium.launch({
  executablePath: process.env.KELVO_BROWSER ?? "/usr/bin/chromium",
  args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
});
const page = await browser.newPage();
// Browsers offer the video encoder only to pages with a secure address.
await page.route("https://video.invalid/", (route) => route.fulfill({ contentType: "text/html", body: "" }));
// No server has this address, so the route above has to be in place before the page goes there.
await page.goto("https://video.invalid/");
// Defines the global that `draw` reads. It has to come after the navigation, which would discard
// it.
await page.addScriptTag({ content: fileOfPackage(MUXER, "build/webm-muxer.js") });
for (const video of videos) {
  // Playwright sends the function as text, so `draw` can't use imports or constants of this
  // module. Its result must survive serialisation, hence base64 instead of bytes.
  const { film, still } = await page.evaluate(draw, video);
  writeFileSync(join(FOLDER, `${video.name}.webm`), film, "base64");
  writeFileSync(join(FOLDER, `${video.name}.webp`), still, "base64");
}
await browser.close();

/** Runs in the browser. The sun rises over hills, and clouds pass. */
async function draw({ width, height, seconds, sky, hills }: Video): Promise<{ film: string; still: string }> {
  const FRAMES_A_SECOND = 15;
  // @ts-expect-error: a global of the page
  const { Muxer, ArrayBufferTarget } = WebMMuxer;
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext("2d")!;
  const target = new ArrayBufferTarget();
  const muxer = new Muxer({ target, video: { codec: "V_VP8", width, height, frameRate: FRAMES_A_SECOND } });
  // Encoded chunks arrive through the callback, some time after the frame was handed in, and go
  // straight into the muxer.
  const encoder = new VideoEncoder({
    output: (chunk, about) => muxer.addVideoChunk(chunk, about),
    error: (cause) => reportError(cause),
  });
  encoder.configure({ codec: "vp8", width, height, bitrate: 120_000, framerate: FRAMES_A_SECOND });

  // Paints the whole canvas for a moment between 0 and 1, and covers the previous frame
  // completely. Sizes are shares of the width and height, so the same scene fits both formats. The
  // sun climbs from 0.72 of the height to 0.27.
  function paint(share: number): void {
    const air = pen.createLinearGradient(0, 0, 0, height * 0.8);
    // The index serves as the position in the gradient, so a sky has exactly two colours, at 0 and
    // 1. A third would be out of range and throw.
    for (const [at, colour] of sky.entries()) air.addColorStop(at, colour);
    pen.fillStyle = air;
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = "#fff1d6";
    pen.beginPath();
    pen.arc(width * 0.68, height * (0.72 - 0.45 * share), Math.min(width, height) * 0.09, 0, 2 * Math.PI);
    pen.fill();
    pen.fillStyle = "rgb(255 255 255 / 45%)";
    for (const [x, y] of [
      [0.1, 0.2],
      [0.55, 0.32],
      [0.9, 0.14],
    ] as const) {
      pen.beginPath();
      pen.ellipse(((x + share * 0.2) % 1.1) * width, y * height, width * 0.12, height * 0.025, 0, 0, 2 * Math.PI);
      pen.fill();
    }
    // Three ridges from back to front. Each starts 0.12 of the height lower than the one before
    // and is less transparent, so the far ones look paler.
    for (const [number, depth] of [0.55, 0.75, 1].entries()) {
      pen.globalAlpha = depth;
      pen.fillStyle = hills;
      pen.beginPath();
      pen.moveTo(0, height);
      for (let x = 0; x <= width; x += 4) {
        const wave = Math.sin((x / width) * (4 + number * 2) + number * 2) * 0.07;
        pen.lineTo(x, height * (0.62 + number * 0.12 + wave));
      }
      pen.lineTo(width, height);
      pen.fill();
    }
    pen.globalAlpha = 1;
  }

  // Six seconds give 90 frames, four give 60.
  const frames = seconds * FRAMES_A_SECOND;
  for (let number = 0; number < frames; number++) {
    paint(number / frames);
    // Times are in microseconds: frame 15 starts at 1,000,000.
    const frame = new VideoFrame(canvas, {
      timestamp: (number * 1e6) / FRAMES_A_SECOND,
      duration: 1e6 / FRAMES_A_SECOND,
    });
    // A key frame every 30 frames, or two seconds, gives players points to jump to.
    encoder.encode(frame, { keyFrame: number % (FRAMES_A_SECOND * 2) === 0 });
    // Frees the picture at once instead of waiting for garbage collection. The encoder holds its
    // own reference.
    frame.close();
  }
  // Waits for the chunks still in the encoder. Finalising earlier would leave them out of the
  // film.
  await encoder.flush();
  muxer.finalize();
  // The canvas is free again once the film is complete. At 0.4 the sun stands at 0.54 of the
  // height.
  paint(0.4);
  const still = await canvas.convertToBlob({ type: "image/webp", quality: 0.85 });
  const asText = (bytes: ArrayBuffer) => new Uint8Array(bytes).toBase64();
  return { film: asText(target.buffer), still: asText(await still.arrayBuffer()) };
}
