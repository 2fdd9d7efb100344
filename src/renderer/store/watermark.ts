import { computed, onScopeDispose, type Ref, ref, shallowRef, watch } from "vue";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { localPicture } from "../lib/localPicture.ts";
import { useNow } from "../lib/now.ts";
import { DateFormat } from "../lib/times.ts";
import { useUser } from "./modules/User.ts";
import type { WatermarkInfo, WatermarkKey } from "./modules/user/state.ts";

/** The places where the organisation can show watermarks, with the setting for each. */
const SWITCHES = {
  messages: "IsOpenRoomWaterMark",
  people: "isOpenContactWatermark",
  faces: "OPEN_USER_AVATAR_WATERMARKING",
  pictures: "isOpenImageWatermark",
  webPages: "OPEN_WEBVIEW_WATERMARKING",
} as const satisfies Record<string, WatermarkKey>;

export type MarkedScene = keyof typeof SWITCHES;

/** An image that is repeated in both directions, and its size in the page. */
export interface Watermark {
  address: string;
  width: number;
  height: number;
  /** What the image shows, for pages that cannot load it. */
  texts: readonly PlacedText[];
}

interface PlacedText {
  text: string;
  x: number;
  /** The middle of the line. */
  y: number;
}

/** The watermark by the organisation's settings and the signed-in person. Undefined where none is wanted. */
export function useWatermark(scene: MarkedScene, isAlwaysOn = ref(false)): Readonly<Ref<Watermark | undefined>> {
  const user = useUser();
  const now = useNow();
  const isOn = computed(() => isAlwaysOn.value || user.watermarkInfo[SWITCHES[scene]] === true);
  const missing = computed(() => missingKeys(user.watermarkInfo, SWITCHES[scene], isOn.value).join());
  /** Settings that the engine could not tell, and that are therefore left out. */
  const refused = ref<string>();
  /** Undefined while settings are being read, so that the present watermark stays. */
  const rows = computed(() => {
    if (missing.value && missing.value !== refused.value) return undefined;
    if (!isOn.value) return "";
    const company = user.currUserInfo.externalCompanyName || user.corpName || user.currUserCorpany.corpShortName;
    const today = DateFormat(now.value, "yyyy/MM/dd");
    const texts = watermarkRows(user.watermarkInfo, user.currUserInfo, { company, today });
    return texts[0].length > 0 ? JSON.stringify(texts) : "";
  });
  const mark = shallowRef<Watermark>();
  let isGone = false;
  onScopeDispose(() => {
    isGone = true;
  });

  watch(
    missing,
    async (keys) => {
      refused.value = undefined;
      if (!keys) return;
      await Promise.all(keys.split(",").map((infoKey) => user.getWatermarkInfo({ infoKey: infoKey as WatermarkKey })));
      if (keys === missing.value) refused.value = keys;
    },
    { immediate: true },
  );
  watch(
    rows,
    async (wanted) => {
      if (wanted === undefined) return;
      const picture = wanted ? await pictureOf(wanted) : undefined;
      if (!isGone && wanted === rows.value) mark.value = picture;
    },
    { immediate: true },
  );
  return mark;
}

function missingKeys(info: WatermarkInfo, own: WatermarkKey, isOn: boolean): WatermarkKey[] {
  return [
    ...(own in info ? [] : [own]),
    ...(!isOn || "customWaterMarkingWording" in info ? [] : (["customWaterMarkingWording"] as const)),
    ...(!isOn || "waterMarkDisplayFields" in info ? [] : (["waterMarkDisplayField"] as const)),
  ];
}

const LONGEST_WORDING = 15;

/** The texts of the two alternating rows of a watermark. */
export function watermarkRows(
  { customWaterMarkingWording = "", waterMarkDisplayFields = [], waterMarkDisplayField_ids = [] }: WatermarkInfo,
  person: Partial<UserRecord>,
  { company, today }: { company?: string; today: string },
): [even: string[], odd: string[]] {
  const { name, emailAddr, englishName, phone, mobile = "", customFields = [] } = person;
  const fields: Record<number, string | undefined> = {
    1: name,
    4: emailAddr,
    5: englishName,
    6: mobile.length < 4 ? "" : mobile.slice(-4),
    7: phone,
    1000: company,
    1001: today,
  };
  const own = waterMarkDisplayField_ids.map((id) => customFields.find(({ fieldId }) => fieldId === id)?.value);
  const texts = given([...waterMarkDisplayFields.map((code) => fields[code]), ...own]);
  const wording = [...customWaterMarkingWording].slice(0, LONGEST_WORDING).join("");
  if (!wording) {
    const all = texts.length > 0 ? texts : given([name, mobile.slice(-4)]);
    return [all, all];
  }
  const [first, second] = texts;
  if (!first) return [[wording], [wording]];
  if (!second || texts.length > 2) return [[wording], texts];
  return [
    [second, wording],
    [first, wording],
  ];
}

const given = (texts: (string | undefined)[]) => texts.filter((text) => text !== undefined && text !== "") as string[];

export const FONT =
  "12px apple-system, BlinkMacSystemFont, Helvetica Neue, PingFang SC, Microsoft YaHei, Source Han Sans SC, Noto Sans CJK SC, WenQuanYi Micro Hei, sans-serif";
export const COLOUR = "rgba(200, 200, 200, 0.24)";
const GAP = 80;
const ROW_HEIGHT = 76;
/** Twice as many pixels as needed, so that the texts are sharp on all displays. */
const SCALE = 2;

const pictures = new Map<string, Promise<Watermark>>();

function pictureOf(rows: string): Promise<Watermark> {
  const known = pictures.get(rows) ?? makePicture(rows);
  pictures.set(rows, known);
  return known;
}

/**
 * The host stores the picture, so that it is only drawn once for all windows. If that fails, each page uses its own.
 */
async function makePicture(rows: string): Promise<Watermark> {
  const laidOut = layOut(JSON.parse(rows));
  const name = await nameOf(rows);
  const keep = (picture?: string) => ipcInvoke("keep_watermark", name, picture).catch(() => undefined);
  const kept = localPicture(await keep());
  if (kept) return { address: kept, ...laidOut };
  const drawn = draw(laidOut);
  return { address: localPicture(await keep(drawn)) ?? drawn, ...laidOut };
}

/** A hash, so that the file name does not reveal the person's data. */
async function nameOf(rows: string): Promise<string> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(rows));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/**
 * Lays the two rows out so that they continue at each edge when the picture is repeated. The shorter row gets wider
 * gaps.
 */
function layOut(rows: [string[], string[]]): Omit<Watermark, "address"> {
  const pen = document.createElement("canvas").getContext("2d")!;
  pen.font = FONT;
  const widths = rows.map((texts) => texts.map((text) => Math.ceil(pen.measureText(text).width)));
  const lengths = widths.map((row) => row.reduce((sum, width) => sum + width + GAP, 0));
  const width = Math.max(...lengths);
  const placed: PlacedText[] = [];
  for (const [row, texts] of rows.entries()) {
    const gap = GAP + (width - lengths[row]!) / texts.length;
    let x = row === 0 ? (GAP + (widths[1]![0] ?? 0)) / 2 : 0;
    for (const [at, text] of texts.entries()) {
      for (const start of [x, x - width]) placed.push({ text, x: start, y: (row + 0.5) * ROW_HEIGHT });
      x += widths[row]![at]! + gap;
    }
  }
  return { width, height: rows.length * ROW_HEIGHT, texts: placed };
}

/** Returns the picture as a data address. */
function draw({ width, height, texts }: Omit<Watermark, "address">): string {
  const canvas = document.createElement("canvas");
  canvas.width = width * SCALE;
  canvas.height = height * SCALE;
  const pen = canvas.getContext("2d")!;
  pen.scale(SCALE, SCALE);
  pen.font = FONT;
  pen.fillStyle = COLOUR;
  pen.textBaseline = "middle";
  for (const { text, x, y } of texts) pen.fillText(text, x, y);
  return canvas.toDataURL();
}
