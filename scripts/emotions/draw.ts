/**
 * Draws the faces, the emoji, and the icons of the emotion picker: `node_modules/.bin/node scripts/emotions/draw.ts`.
 * The pictures are kept in the repository, so this is needed only after a change in faces.ts or in the tables of
 * emotions.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { emoji, pindo_emotion_HD, pindo_emotion_SD } from "../../src/renderer/lib/message/emotionData.ts";
import { CELL, COLUMNS, GRID_WIDTH, OFFERED_FACES, placeOf } from "../../src/renderer/lib/message/emotionGrid.ts";
import { FACES, type Layer } from "./faces.ts";
import { ICONS } from "./icons.ts";

const SOURCE = "@iconify-json/noto@1.2.9";
const FOLDER = "static/image/emotion";
const SIZE = 32;
const SIZE_IN_GRID = 26;

interface IconSet {
  icons: Record<string, { body: string }>;
  names: Record<string, string>;
}

/**
 * Fetched before the browser starts, so a failed download leaves no browser running. It must also
 * precede the first call of `picture`, which looks characters up here.
 */
const icons = fetchIcons();
const browser = await chromium.launch({
  executablePath: process.env.KELVO_BROWSER ?? "/usr/bin/chromium",
  args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
});
/**
 * A name without layers in FACES stops the script rather than leaving a gap in the pictures.
 */
const faceOf = (name: string) => picture(FACES[name] ?? fail(`${name} has no picture`));
const emojiOf = (character: string) => picture([{ draw: character }]);

// The scale is the pixel density of the page: the same 32 CSS pixels give files of 32 or 64 pixels
// a side.
for (const [scale, table] of [
  [1, pindo_emotion_SD],
  [2, pindo_emotion_HD],
] as const) {
  await drawAll(
    scale,
    Object.entries(table).map(([path, name]) => [path, faceOf(name)]),
  );
}
await drawAll(
  2,
  Object.entries(emoji).map(([path, character]) => [path, emojiOf(character)]),
);
/**
 * The order of the table is the order in the grid, so moving an entry there changes which faces
 * are offered and where they appear.
 */
const offered = Object.values(pindo_emotion_SD).slice(0, OFFERED_FACES);
await drawGrid(`${FOLDER}/emotion_face_grid_view.png`, offered.map(faceOf));
await drawGrid(`${FOLDER}/emoji@2x.png`, Object.values(emoji).map(emojiOf));
for (const [name, { size, outline }] of Object.entries(ICONS)) {
  const page = await openPage(2);
  await shoot(
    page,
    `${FOLDER}/${name}.png`,
    size,
    size,
    `<div style="font-size:${size}px">${picture([{ draw: outline }])}</div>`,
  );
  await page.close();
}
await browser.close();

async function drawAll(scale: number, pictures: [path: string, markup: string][]): Promise<void> {
  const page = await openPage(scale);
  // One after the other, because the pictures share a page and each replaces the content of the
  // one before.
  for (const [path, markup] of pictures)
    await shoot(page, path, SIZE, SIZE, `<div style="font-size:${SIZE}px">${markup}</div>`);
  await page.close();
}

async function drawGrid(path: string, pictures: string[]): Promise<void> {
  const page = await openPage(2);
  const cells = pictures.map((markup, at) => {
    // Positions come from the module of the renderer that also gives the cell size, so the drawn
    // grid follows changes made there.
    const { left, top } = placeOf(at);
    // Half of the space left over on each side centres the 26 pixel picture in its cell.
    const inset = `padding:${(CELL.height - SIZE_IN_GRID) / 2}px ${(CELL.width - SIZE_IN_GRID) / 2}px`;
    return `<div style="position:absolute;left:${left}px;top:${top}px;${inset};font-size:${SIZE_IN_GRID}px">${markup}</div>`;
  });
  // Rounded up, so that a last row that isn't full is still in the picture.
  await shoot(page, path, GRID_WIDTH, Math.ceil(pictures.length / COLUMNS) * CELL.height, cells.join(""));
  await page.close();
}

/**
 * The pixel density is fixed when a page is made, so each scale needs a page of its own.
 */
function openPage(deviceScaleFactor: number): Promise<Page> {
  return browser.newPage({ deviceScaleFactor, viewport: { width: 600, height: 400 } });
}

/**
 * The margin is removed so that the markup starts at 0,0, where the clip begins. Without
 * omitBackground the picture would be white where nothing is drawn.
 */
async function shoot(page: Page, path: string, width: number, height: number, markup: string): Promise<void> {
  await page.setContent(`<body style="margin:0">${markup}</body>`);
  mkdirSync(dirname(path), { recursive: true });
  await page.screenshot({ path, omitBackground: true, clip: { x: 0, y: 0, width, height } });
}

/** A picture that is as large as a letter: one em. */
function picture(layers: Layer[]): string {
  // Later layers lie on top of earlier ones. Positions and sizes are percentages of the em, so the
  // font size of the surrounding element scales the entire picture.
  const images = layers.map(({ draw, left = 0, top = 0, size = 100, turn = 0, mirrored, clip = "none", edged }) => {
    // Gives the offsets 1px 0, 0 1px, -1px 0 and 0 -1px: a white shadow in each direction, which
    // together form an outline.
    const edge = ["1", "-1"].flatMap((way) => [`${way}px 0`, `0 ${way}px`]);
    // Transforms apply from right to left: a layer is mirrored first and then turned, so mirroring
    // doesn't reverse the direction of the turn.
    const style = [
      `position:absolute;left:${left}%;top:${top}%;width:${size}%;clip-path:${clip}`,
      `transform:rotate(${turn}deg) scaleX(${mirrored ? -1 : 1})`,
      edged ? `filter:${edge.map((offset) => `drop-shadow(${offset} #fff)`).join(" ")}` : "",
    ];
    return `<img src="${addressOf(draw)}" style="${style.join(";")}">`;
  });
  return `<div style="position:relative;width:1em;height:1em;overflow:hidden">${images.join("")}</div>`;
}

function addressOf(draw: string): string {
  // Markup of our own starts with < and is drawn on a square of 100 units. Anything else is a
  // character to look up in the icon set, on a square of 128.
  const [size, body] = draw.startsWith("<") ? [100, draw] : [128, bodyOf(draw)];
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}">${body}</svg>`;
  // Base64 keeps quotes and # in the drawing from ending the attribute or the address.
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString("base64")}`;
}

function bodyOf(character: string): string {
  const code = [...character.replaceAll("\uFE0F", "")].map((point) => point.codePointAt(0)!.toString(16)).join("-");
  return icons.icons[icons.names[code] ?? ""]?.body ?? fail(`${SOURCE} does not have ${character}`);
}

function fetchIcons(): IconSet {
  const folder = mkdtempSync(join(tmpdir(), "emotions-"));
  try {
    // npm prints the name of the archive it has put into the folder. Its content unpacks below
    // `package`.
    const archive = execFileSync("npm", ["pack", "--silent", SOURCE], { cwd: folder, encoding: "utf8" }).trim();
    execFileSync("tar", ["-xzf", archive], { cwd: folder });
    const read = (name: string) => JSON.parse(readFileSync(join(folder, "package", name), "utf8"));
    return { icons: read("icons.json").icons, names: read("chars.json") };
  } finally {
    // Runs after a failure too. Both tables are already parsed by then, so nothing needs the
    // folder any more.
    rmSync(folder, { recursive: true });
  }
}

/**
 * Returning `never` lets it stand after ?? as an expression without widening the type.
 */
function fail(reason: string): never {
  throw new Error(reason);
}
