import { i18n } from "../translator.ts";

/** Messages hold these names, so all clients must use exactly the same. */
const FACES = `
微笑 撇嘴 色 发呆 得意 流泪 害羞 闭嘴 睡 大哭 尴尬 发怒 调皮 呲牙 惊讶
难过 囧 抓狂 吐 偷笑 愉快 白眼 傲慢 困 惊恐 憨笑 悠闲 咒骂 疑问 嘘
晕 衰 骷髅 敲打 再见 擦汗 抠鼻 鼓掌 坏笑 右哼哼 鄙视 委屈 快哭了 阴险 亲亲
可怜 笑脸 生病 脸红 破涕为笑 恐惧 失望 无语 嘿哈 捂脸 奸笑 机智 皱眉 耶 吃瓜
加油 汗 天啊 Emm 社会社会 旺柴 好的 打脸 哇 翻白眼 666 让我看看 叹气 苦涩 裂开
嘴唇 爱心 心碎 拥抱 强 弱 握手 胜利 抱拳 勾引 拳头 OK 合十 啤酒 咖啡
蛋糕 玫瑰 凋谢 菜刀 炸弹 便便 月亮 太阳 庆祝 礼物 红包 發 福 烟花 爆竹
猪头 跳跳 发抖 转圈`;

/** For readers who may not know these names: the emoji that comes nearest, in the same order. */
const FACE_SIGNS = `
🙂 😕 😍 😶 😎 😢 😊 🤐 😴 😭 😅 😡 😜 😁 😲
🙁 😳 😫 🤮 🤭 😃 🙄 😤 😪 😱 😄 😌 🤬 ❓ 🤫
😵 😩 💀 🔨 👋 😓 👃 👏 😏 😤 😒 🥺 😥 😈 😘
🥺 😀 😷 😊 😂 😨 😞 😑 😆 🤦 😼 🤓 😟 ✌ 🍉
💪 💦 🙀 🤔 😎 🐶 👌 🤕 🤩 🙄 🤙 👀 😔 😖 💥
👄 ❤ 💔 🤗 👍 👎 🤝 ✌ 🙏 👉 👊 👌 🙏 🍺 ☕
🎂 🌹 🥀 🔪 💣 💩 🌙 ☀ 🎉 🎁 🧧 💰 🧧 🎆 🧨
🐷 💃 🥶 🌀`;

/** Not offered any more, but old clients send them. */
const FORMER_FACES = `
13 呲牙 16 酷 24 饥饿 27 流汗 30 奋斗 35 折磨 42 爱情 54 闪电 56 刀 57 足球 61 饭 85 飞吻 86 怄火 89 西瓜
100 糗大了 102 左哼哼 104 哈欠 110 吓 114 篮球 115 乒乓 117 瓢虫 121 差劲 122 爱你 123 NO 141 茶 143 蜡烛`;

const FORMER_FACE_SIGNS = "😁 😎 😋 😓 💪 😣 💕 ⚡ 🔪 ⚽ 🍚 😘 😠 🍉 😳 😤 🥱 😨 🏀 🏓 🐞 👎 🤟 ☝ 🍵 🕯";

const EMOJI = `
😄 😃 😀 😁 😉 😍 😘 😚 😳 😌 😁 😜 😝 😒 😏
😓 😔 😞 😖 😥 😰 😨 😣 😢 😭 😂 😲 😱 😠 😡
😪 😷 👿 👽 💛 💙 💜 💗 💚 ❤ 💔 💓 💘 ✨ 🌟
💢 ❕ ❔ 💤 💨 💦 🎶 🎵 🔥 💩 👍 👎 👌 👊 ✊
✌ 👋 ✋ 👐 👆 👇 👉 👈 🙌 🙏 ☝ 👏 💪 🚶 🏃
👫 💃 👯 🙆 🙅 💁 🙇 💏 💑 💆 💇 💅 👦 👧 👩
👨 👶 👵 👴 👱 👲 👳 👷 👮 👼 👸 💂 💀 👣 💋`;

/** The names of the faces by their pictures, in the picker's order. */
export type EmotionTable = Readonly<Record<string, string>>;

const wordsOf = (text: string) => text.trim().split(/\s+/);

function faceTable(ending: string): EmotionTable {
  const table: Record<string, string> = {};
  const add = (stem: string | number, name = "") => {
    table[`static/image/emotion/pindo/${stem}${ending}`] = name;
  };
  wordsOf(FACES).forEach((name, at) => void add(at + 1, name));
  for (const [, stem, name] of FORMER_FACES.matchAll(/(\d+) (\S+)/g)) add(`${stem}_old`, name);
  return table;
}

const formerNames = [...FORMER_FACES.matchAll(/\d+ (\S+)/g)].map(([, name = ""]) => name);
/** Some emoji are grey outlines unless the next character asks for the coloured form. */
const coloured = (sign: string) => (/^\p{Emoji_Presentation}/u.test(sign) ? sign : `${sign}\uFE0F`);
const signs = [...wordsOf(FORMER_FACE_SIGNS), ...wordsOf(FACE_SIGNS)].map(coloured);
const signOfFace = new Map([...formerNames, ...wordsOf(FACES)].map((name, at) => [name, signs[at]!]));

/** What a face is called in lists, notices and hints. Its name in messages is always Chinese. */
export const shownFace = (name: string): string => (i18n.locale === "zh_CN" ? name : (signOfFace.get(name) ?? name));

/** Replaces the names of faces, which stand in square brackets, by what this reader understands. */
export const withShownFaces = (text: string): string =>
  i18n.locale === "zh_CN" ? text : text.replace(/\[([^[\]]+)\]/g, (face, name) => signOfFace.get(name) ?? face);

export const pindo_emotion_HD = faceTable("@2x.png");
export const pindo_emotion_SD = faceTable(".png");
export const emoji: EmotionTable = Object.fromEntries(
  wordsOf(EMOJI).map((character, at) => [`static/image/emotion/emoji/${at + 1}.png`, character]),
);

/** The faces in the right resolution for this screen. */
export function getPindoEmotion(): EmotionTable {
  return screen.width * devicePixelRatio > 1920 ? pindo_emotion_HD : pindo_emotion_SD;
}

export function getEmotionData(): { pindo_emotion: EmotionTable; emoji: EmotionTable } {
  return { pindo_emotion: getPindoEmotion(), emoji };
}
