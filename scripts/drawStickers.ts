/**
 * Draws the stickers of the sample organisation: `node_modules/.bin/node scripts/drawStickers.ts`. The pictures are
 * kept in the repository, so this is needed only after a change in this file. It requires a Chinese font.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";

const FOLDER = "src/engine/message/stickers";
const SIDE = 240;
/**
 * Twelve frames of 80 ms make a loop of 0.96 seconds.
 */
const FRAMES = 12;
const FRAME_MS = 80;

type Eyes = "open" | "happy" | "closed" | "wink" | "up";
type Mouth = "smile" | "laugh" | "small" | "sad";
/** The position of the figure in one frame. `swing` goes from -1 to 1 and back. */
type Move = (swing: number) => string;

interface Sticker {
  words: string;
  eyes: Eyes;
  mouth: Mouth;
  move: Move;
  /** What the figure holds, or what is around it. */
  beside?: (swing: number) => string;
}

const INK = "#24433a";
const line = (path: string, width = 5, colour = INK) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const arm = (path: string) => line(path, 11, "#5fb27a");
const written = (text: string, x: number, y: number, size: number, colour = INK) =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${colour}" text-anchor="middle">${text}</text>`;
/**
 * The path is drawn around 0,0 and moved before it is scaled, so x and y are places in the picture
 * and `size` enlarges the heart where it stands.
 */
const heart = (x: number, y: number, size: number) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="M0 6C-10-2-6-10 0-5 6-10 10-2 0 6Z" fill="#e8697b"/>`;

/**
 * The eyes stand at 97 and 143, equally far from 120, the middle of the picture. For "up" both
 * move 4 to the right and 6 higher.
 */
const EYES: Record<Eyes, string> = {
  open: `<circle cx="97" cy="118" r="6" fill="${INK}"/><circle cx="143" cy="118" r="6" fill="${INK}"/>`,
  happy: line("M89 121q8-11 16 0M135 121q8-11 16 0"),
  closed: line("M89 117q8 8 16 0M135 117q8 8 16 0"),
  wink: `<circle cx="97" cy="118" r="6" fill="${INK}"/>${line("M135 119h16")}`,
  up: `<circle cx="101" cy="112" r="6" fill="${INK}"/><circle cx="147" cy="112" r="6" fill="${INK}"/>`,
};

const MOUTHS: Record<Mouth, string> = {
  smile: line("M109 133q11 11 22 0"),
  laugh: `<path d="M105 131h30q-2 20-15 20t-15-20Z" fill="#b5485a" stroke="${INK}" stroke-width="4" stroke-linejoin="round"/>`,
  small: line("M115 136h10"),
  sad: line("M110 141q10-9 20 0"),
};

/**
 * The absolute value gives two hops in each loop, one at swing 1 and one at -1. The offset is
 * negative because y grows downwards in SVG.
 */
const hop: Move = (swing) => `translate(0 ${-8 * Math.abs(swing)})`;
/**
 * Turns around 120,180, the lowest point of the grain, so the foot stays in place while the leaves
 * move most.
 */
const sway: Move = (swing) => `rotate(${5 * swing} 120 180)`;
/**
 * The angle runs from 0 to 12 degrees, so the figure bends to one side and returns upright, but
 * never leans the other way.
 */
const bow: Move = (swing) => `rotate(${6 + 6 * swing} 120 180) translate(0 ${3 * swing})`;
const breathe: Move = (swing) => `translate(0 ${2 * swing})`;

const stickers: Sticker[] = [
  {
    words: "你好",
    eyes: "open",
    mouth: "smile",
    move: sway,
    // The hand waves around 172,140, close to where the arm starts, so the arm stays attached to
    // the body.
    beside: (swing) => `<g transform="rotate(${18 * swing} 172 140)">${arm("M170 142q22-12 24-36")}</g>`,
  },
  {
    words: "收到",
    eyes: "happy",
    mouth: "smile",
    move: hop,
    // The size goes from 0.88 to 1.12 around the centre of the disc, because the scale comes after
    // the move.
    beside: (swing) =>
      `<g transform="translate(198 72) scale(${1 + 0.12 * swing})"><circle r="19" fill="#2c7be5"/>${line("M-8 0l6 7 11-13", 5, "#fff")}</g>`,
  },
  {
    words: "谢谢",
    eyes: "happy",
    mouth: "smile",
    move: bow,
    // The hearts float in opposite directions: at swing 1 they are at heights 76 and 78, at -1 at
    // 92 and 62.
    beside: (swing) => heart(46, 84 - 8 * swing, 1.6) + heart(196, 70 + 8 * swing, 2.2),
  },
  {
    words: "辛苦了",
    eyes: "closed",
    mouth: "smile",
    move: breathe,
    // A cup with two lines of steam. Only the control points of the steam depend on the swing,
    // with opposite signs, so the lines bend against each other while their ends stay still.
    beside: (swing) =>
      `<path d="M176 128h34v16q0 14-17 14t-17-14Z" fill="#fff" stroke="${INK}" stroke-width="4"/>` +
      line("M210 133q12 0 8 9t-10 5", 4) +
      line(`M187 118q${5 * swing}-7 0-14M199 118q${-5 * swing}-7 0-14`, 4, "#9db3ab"),
  },
  {
    words: "加油",
    eyes: "open",
    mouth: "laugh",
    move: hop,
    // The minus sign is part of the path text, so the number after it must stay positive. It runs
    // from 22 to 38, which puts the hands between 118 and 102.
    beside: (swing) => arm(`M68 140q-22-10-22-${30 + 8 * swing}`) + arm(`M172 140q22-10 22-${30 + 8 * swing}`),
  },
  {
    words: "没问题",
    eyes: "wink",
    mouth: "smile",
    move: sway,
    beside: (swing) =>
      `<path transform="translate(200 84) rotate(${15 * swing}) scale(1.5)" d="M0-13 3.6-4.4 13-3.9 5.8 2.1 8.1 11 0 6-8.1 11-5.8 2.1-13-3.9-3.6-4.4Z" fill="#f2b632"/>`,
  },
  {
    words: "哈哈哈",
    eyes: "happy",
    mouth: "laugh",
    move: (swing) => `rotate(${8 * swing} 120 170)`,
    // The upper strokes on the left and right move in opposite directions, the lower two stand
    // still.
    beside: (swing) =>
      line(`M50 ${92 + 4 * swing}l-14-8M48 112h-16M190 ${92 - 4 * swing}l14-8M192 112h16`, 5, "#f2b632"),
  },
  {
    words: "让我想想",
    eyes: "up",
    mouth: "small",
    move: breathe,
    // The factor dot - 1 is -1, 0 and 1: the middle dot rests while the outer two move against
    // each other.
    beside: (swing) =>
      [0, 1, 2]
        .map(
          (dot) => `<circle cx="${182 + dot * 15}" cy="${66 - dot * 6 + 4 * swing * (dot - 1)}" r="5" fill="#7d9a90"/>`,
        )
        .join(""),
  },
  {
    words: "稍等",
    eyes: "open",
    mouth: "small",
    move: breathe,
    // One hand of the clock swings 90 degrees to either side of twelve, the other stays at three.
    beside: (swing) =>
      `<g transform="translate(198 80)"><circle r="20" fill="#fff" stroke="${INK}" stroke-width="4"/>` +
      `<g transform="rotate(${90 * swing})">${line("M0 0v-12", 4)}</g>${line("M0 0h8", 4)}</g>`,
  },
  {
    words: "下班啦",
    eyes: "happy",
    mouth: "laugh",
    move: (swing) => `translate(${10 * swing} ${-6 * Math.abs(swing)})`,
    beside: (swing) =>
      `<g transform="translate(0 ${4 * swing})"><rect x="172" y="132" width="42" height="30" rx="5" fill="#b9793f"/>${line("M184 132v-6h18v6", 4, "#8a5527")}</g>`,
  },
  {
    words: "晚安",
    eyes: "closed",
    mouth: "small",
    move: breathe,
    beside: (swing) =>
      written("z", 180, 88 - 3 * swing, 24, "#6a7fb8") + written("Z", 200, 66 - 5 * swing, 32, "#6a7fb8"),
  },
  {
    words: "不好意思",
    eyes: "closed",
    mouth: "sad",
    move: bow,
    beside: (swing) => `<path d="M194 ${76 + 6 * swing}q-12 16 0 20 12-4 0-20Z" fill="#6fb4e8"/>`,
  },
];

/** The figure, a sprout on a grain, with a white edge that makes it visible on any background. */
function drawn({ words, eyes, mouth, move, beside }: Sticker, swing: number): string {
  // Both leaves turn by the same 4 degrees on top of their own angle, around a point that the
  // grain covers, so their joint doesn't show.
  const leaf = (turn: number, colour: string) =>
    `<path transform="rotate(${turn + 4 * swing} 120 74)" d="M120 74C96 66 90 44 100 24 120 32 130 52 120 74Z" fill="${colour}"/>`;
  const grain = `<path d="M120 66C162 66 178 96 178 126S156 180 120 180 62 156 62 126 78 66 120 66Z" fill="#a6dba0"/>`;
  const cheeks = `<g fill="#f3a8a0" opacity=".7"><circle cx="84" cy="133" r="8"/><circle cx="156" cy="133" r="8"/></g>`;
  // Later parts cover earlier ones: the grain hides the feet of the leaves, and the face lies on
  // the grain.
  const body = `<g transform="${move(swing)}">${leaf(-14, "#4fa36b")}${leaf(52, "#6cc084")}${grain}${cheeks}${EYES[eyes]}${MOUTHS[mouth]}</g>`;
  // What is beside the figure comes first, so arms start behind the body. The words are outside
  // the moving group and stay still.
  const all = `${beside?.(swing) ?? ""}${body}${written(words, 120, 224, 36)}`;
  // The filter widens the outline of everything drawn by 4, fills that shape with white and puts
  // the drawing on top. The words get the edge as well, since they are in the same group.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" font-family="Noto Sans CJK SC" font-weight="700">
    <filter id="edge"><feMorphology in="SourceAlpha" operator="dilate" radius="4"/><feComposite in2="SourceAlpha" operator="over" result="wide"/>
      <feFlood flood-color="#fff"/><feComposite in2="wide" operator="in"/><feComposite in="SourceGraphic" operator="over"/></filter>
    <g filter="url(#edge)">${all}</g></svg>`;
}

// The position in the list becomes part of the file name, so a sticker inserted in the middle
// renames all that follow. Files under former names aren't removed.
for (const [number, sticker] of stickers.entries()) {
  // One full sine wave: frame 0 has swing 0, frame 3 has 1, frame 9 has -1 and frame 11 has -0.5.
  // Frame 12 would equal frame 0, so the loop closes without a doubled picture.
  const pictures = await Promise.all(
    Array.from({ length: FRAMES }, (_, frame) =>
      sharp(Buffer.from(drawn(sticker, Math.sin((frame / FRAMES) * 2 * Math.PI))))
        .png()
        .toBuffer(),
    ),
  );
  const file = join(FOLDER, `${String(number + 1).padStart(2, "0")}-${sticker.words}`);
  // The still picture is frame 0, where the swing is 0. The palette limits it to 256 colours and
  // keeps the file small.
  writeFileSync(`${file}.png`, await sharp(pictures[0]).png({ palette: true }).toBuffer());
  // Joins the frames as pages of one animated picture. A loop value of 0 repeats it without end.
  const film = sharp(pictures, { join: { animated: true } });
  writeFileSync(`${file}.gif`, await film.gif({ delay: FRAME_MS, loop: 0 }).toBuffer());
}
