/** A picture that is placed inside another one. Places and sizes are percentages of the whole. */
export interface Layer {
  /** An emoji, or SVG markup on an area of 100 x 100. */
  draw: string;
  left?: number;
  /**
   * May be negative: the crown of 傲慢 starts at -8 and so stands out above the picture's upper
   * edge.
   */
  top?: number;
  /**
   * Place and size add up to the far edge: left 42 with size 58 ends at 100, the right edge of the
   * whole.
   */
  size?: number;
  turn?: number;
  /**
   * Lets one emoji serve both directions: 左哼哼 mirrors the face and 右哼哼 the puff of air.
   */
  mirrored?: boolean;
  /**
   * A CSS shape that keeps only part of the layer. The two polygons of 裂开 share the same zigzag
   * edge, and their left of -4 and 4 pulls the halves apart.
   */
  clip?: string;
  /** Draws a white edge around the layer. Without it a yellow hand could not be told from a yellow face. */
  edged?: boolean;
}

/** Faces that consist of a single emoji. */
const SIMPLE = `
微笑 🙂 撇嘴 🫤 色 😍 发呆 😶 得意 😎 流泪 😢 闭嘴 🤐 睡 😴 大哭 😭 尴尬 😬 发怒 😡 调皮 😜 呲牙 😁 惊讶 😮
难过 🙁 抓狂 😫 吐 🤮 偷笑 🤭 愉快 😊 白眼 🙄 困 😪 惊恐 😱 憨笑 😄 咒骂 🤬 嘘 🤫 晕 😵‍💫 骷髅 💀 擦汗 😅 鼓掌 👏
坏笑 😏 鄙视 😒 快哭了 🥹 阴险 😈 亲亲 😚 可怜 🥺 笑脸 😃 生病 😷 脸红 😳 破涕为笑 😂 恐惧 😨 失望 😞 无语 😑
汗 😓 天啊 🫢 Emm 🤔 旺柴 🐶 哇 🤩 让我看看 🫣 叹气 😮‍💨 苦涩 🥲 嘴唇 👄 爱心 ❤ 心碎 💔 拥抱 🤗 强 👍 弱 👎
握手 🤝 胜利 ✌ 拳头 ✊ OK 👌 合十 🙏 啤酒 🍺 咖啡 ☕ 蛋糕 🎂 玫瑰 🌹 凋谢 🥀 菜刀 🔪 炸弹 💣 便便 💩 月亮 🌙
太阳 ☀ 庆祝 🎉 礼物 🎁 红包 🧧 烟花 🎆 爆竹 🧨 猪头 🐷 发抖 🥶 酷 😎 流汗 😓 折磨 😖 爱情 💕 闪电 ⚡ 刀 🗡
足球 ⚽ 饭 🍚 飞吻 😘 西瓜 🍉 糗大了 🫠 哈欠 🥱 吓 😧 篮球 🏀 乒乓 🏓 瓢虫 🐞 差劲 👎 爱你 🤟 NO 🙅 茶 🍵 蜡烛 🕯`;

/**
 * Must stand above COMPOSED, whose templates read it while the module loads. The drawing helpers
 * may stand below, because function declarations are hoisted.
 */
const INK = "#422b0d";

/**
 * Layers go from back to front, so a face comes before what covers it.
 */
const COMPOSED: Record<string, Layer[]> = {
  害羞: [
    { draw: "😊", left: 6, size: 88 },
    { draw: "👉", left: 12, top: 60, size: 40, edged: true },
    { draw: "👈", left: 48, top: 60, size: 40, edged: true },
  ],
  囧: [
    { draw: blankFace() },
    {
      draw: `<g fill="none" stroke="${INK}" stroke-width="6" stroke-linecap="round" stroke-linejoin="round">
        <path d="M43 30 24 46M57 30 76 46M37 57H63V78H37Z"/></g>`,
    },
  ],
  傲慢: [
    { draw: "😌", top: 14, size: 86, left: 7, turn: -10 },
    { draw: "👑", left: 20, top: -8, size: 48, turn: -14 },
  ],
  悠闲: holding("😌", "🍵"),
  疑问: holding("🤨", "❓"),
  衰: [
    { draw: "😞", left: 8, top: 18, size: 82 },
    { draw: "🌧", left: 26, top: -10, size: 60 },
  ],
  敲打: [
    { draw: "🤕", left: 0, top: 14, size: 86 },
    { draw: "🔨", left: 46, top: -2, size: 54, edged: true },
  ],
  再见: holding("🙂", "👋"),
  抠鼻: [{ draw: "😑" }, { draw: "👆", left: 30, top: 50, size: 50, edged: true }],
  右哼哼: [
    { draw: "😒", size: 88, top: 6 },
    { draw: "💨", left: 58, top: 50, size: 44, mirrored: true },
  ],
  左哼哼: [
    { draw: "😒", size: 88, top: 6, left: 12, mirrored: true },
    { draw: "💨", left: -2, top: 50, size: 44 },
  ],
  委屈: [{ draw: "😟" }, { draw: "💧", left: 60, top: 50, size: 32 }],
  嘿哈: holding("😆", "✊"),
  捂脸: [{ draw: "😂" }, { draw: "🤚", left: 18, top: 16, size: 78, turn: -12, edged: true }],
  奸笑: halves("😏", "😁"),
  机智: holding("😉", "💡"),
  皱眉: halves("😠", "😐"),
  耶: holding("😄", "✌"),
  吃瓜: holding("😮", "🍉"),
  加油: holding("😃", "💪"),
  社会社会: [{ draw: "😎", size: 84, left: 8 }, ...salute(26, 44, 54)],
  好的: holding("😊", "👌"),
  打脸: [
    { draw: "😣", top: 8, size: 88 },
    { draw: "💥", left: 46, top: 12, size: 58 },
    { draw: "🤚", left: 50, top: 28, size: 52, turn: -30, edged: true },
  ],
  翻白眼: [{ draw: "🙄", turn: -20, mirrored: true }],
  666: holding("😆", "🤙"),
  裂开: [
    { draw: "🙂", clip: "polygon(0 0, 52% 0, 42% 30%, 56% 50%, 42% 70%, 52% 100%, 0 100%)", left: -4, turn: -5 },
    { draw: "🙂", clip: "polygon(52% 0, 100% 0, 100% 100%, 52% 100%, 42% 70%, 56% 50%, 42% 30%)", left: 4, turn: 5 },
  ],
  抱拳: salute(4, 4, 92),
  勾引: [{ draw: "☝", turn: -14, left: -8 }, { draw: strokes("M66 12q16 4 20 20M63 28q8 3 10 12") }],
  發: [
    {
      draw: `<rect x="18" y="6" width="66" height="90" rx="10" fill="#2e9b57"/>
      <rect x="16" y="4" width="66" height="84" rx="10" fill="#fff" stroke="#c9d3cc" stroke-width="2"/>`,
    },
    { draw: word("發", 49, 64, "#1c8a46") },
  ],
  福: [
    { draw: `<rect x="16" y="16" width="68" height="68" rx="4" transform="rotate(45 50 50)" fill="#d32f2f"/>` },
    { draw: word("福", 50, 68, "#ffd54f") },
  ],
  跳跳: [
    { draw: "😆", left: 10, top: -2, size: 80, turn: -10 },
    { draw: `<ellipse cx="50" cy="93" rx="26" ry="6" fill="${INK}" opacity=".4"/>` },
  ],
  转圈: [
    { draw: "😄", size: 76, left: 12, top: 12, turn: 150 },
    { draw: strokes("M14 24A46 46 0 0 1 84 20M86 4V21H69M86 76A46 46 0 0 1 16 80M14 96V79H31") },
  ],
  饥饿: holding("🤤", "🍴"),
  奋斗: holding("😤", "✊"),
  怄火: holding("😠", "🔥"),
};

/**
 * Each match takes a name, one space and its emoji, as in "微笑 🙂". A line break is no space, so a
 * missing emoji would shift the pairs only up to the end of its line. COMPOSED is spread last and
 * wins where both have a name. The key 666 looks like an integer, so it is enumerated before all
 * other names.
 */
export const FACES: Readonly<Record<string, Layer[]>> = {
  ...Object.fromEntries([...SIMPLE.matchAll(/(\S+) (\S+)/g)].map(([, name, draw]) => [name!, [{ draw: draw! }]])),
  ...COMPOSED,
};

/** A face with an object. */
function holding(face: string, thing: string): Layer[] {
  // The face leaves 14 percent free, and the object fills the lower right corner, overlapping it
  // from 42 to 86.
  return [
    { draw: face, size: 86 },
    { draw: thing, left: 42, top: 42, size: 58, edged: true },
  ];
}

/** The eyes of one face and the mouth of another. */
function halves(eyes: string, mouth: string): Layer[] {
  // The inset cuts off the lower 44 percent of the upper face, where the mouth of the face behind
  // it shows. Both keep the full size so that their outlines meet.
  return [{ draw: mouth }, { draw: eyes, clip: "inset(0 0 44% 0)" }];
}

function blankFace(): string {
  // The gradient spans the circle's own box, so offset 1 falls on the rim and the inner half stays
  // plain.
  return `<radialGradient id="skin"><stop offset=".5" stop-color="#fde030"/><stop offset=".92" stop-color="#f7c02b"/>
    <stop offset="1" stop-color="#f4a223"/></radialGradient><circle cx="50" cy="50" r="45" fill="url(#skin)"/>`;
}

/** A fist in the other hand. */
function salute(left: number, top: number, size: number): Layer[] {
  // All parts scale with the size, so the hands keep their arrangement. For salute(4, 4, 92) the
  // palm starts at left 27 with size 73.6, and the fist at top 31.6 with size 64.4, ending at 96.
  return [
    { draw: "🤚", left: left + size * 0.25, top, size: size * 0.8, turn: 10, edged: true },
    { draw: "🤜", left, top: top + size * 0.3, size: size * 0.7, edged: true },
  ];
}

function strokes(path: string): string {
  // Without fill="none" SVG would fill the open curves with black.
  return `<path d="${path}" fill="none" stroke="#f08c00" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"/>`;
}

function word(character: string, x: number, y: number, colour: string): string {
  // x is the middle of the character but y its baseline, so y lies below the centre: the tile of 福
  // is centred on 50 and its text stands at 68. The character goes into the markup unescaped.
  return `<text x="${x}" y="${y}" font-size="52" font-weight="700" text-anchor="middle" fill="${colour}"
    font-family="Noto Sans CJK SC">${character}</text>`;
}
