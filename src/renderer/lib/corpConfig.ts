import { broadcast, request } from "../../bridge/ipcBridge.ts";
import type { DataOf } from "../../bridge/native.ts";
import {
  ipcGetMainWinId,
  ipcOn,
  ipcOnWithReturn,
  ipcSendMsgByWinId,
  ipcSendToWithCallback,
} from "../../bridge/pageHelpers.ts";
import {
  type CorpConfigKey,
  CorpInfoKey,
  FeatureSwitchKey,
  type WatermarkScene,
} from "../../common/codes/organisation.ts";
import { largestFile } from "../../common/limits.ts";

type CorpInfo = DataOf<"profile/getCorpInfo">;

/** Most switches are on or off. */
export type CorpConfigValue<Key extends CorpConfigKey> = Key extends "chatTitleInfo" | "waterMarkDisplayField"
  ? CorpInfo
  : Key extends keyof CorpInfo
    ? CorpInfo[Key]
    : Key extends WatermarkScene
      ? boolean
      : boolean | number | string;

const GET = "MAIN_RENDER_CORPCONFIG";
const UPDATE = "UPDATE_CORPCONFIG_WITH_KEY";
const ANSWERED_WITHIN_MS = 3000;

const values = new Map<CorpConfigKey, unknown>();
let isOwner = false;

/** Settings of the organisation. The main window reads them from the engine and keeps them for all windows. */
export const corpConfig = {
  async get<Key extends CorpConfigKey>(key: Key): Promise<CorpConfigValue<Key>> {
    if (!isOwner) return (await askOwner(key)) as CorpConfigValue<Key>;
    return (values.has(key) ? values.get(key) : await fetchValue(key)) as CorpConfigValue<Key>;
  },

  /** With a value it is stored. With only a key that value is read again, without a key all are. */
  async updateCorpConfig<Key extends CorpConfigKey>(key?: Key, value?: CorpConfigValue<Key>): Promise<void> {
    if (key && value !== undefined) values.set(key, value);
    else if (key) await fetchValue(key);
    else {
      await Promise.all(Array.from(values.keys(), fetchValue));
      broadcast({ eventName: "corpConfig/allUpdate", eventData: {}, pushSeq: Date.now() });
    }
  },

  /** Has the main window read the value again, and then tell all windows. */
  async refreshForAllWindows(key: CorpConfigKey): Promise<void> {
    const mainId = await ipcGetMainWinId();
    if (mainId) ipcSendMsgByWinId(mainId, UPDATE, key);
  },

  /** Makes this window the one that keeps the settings. */
  register(): void {
    if (isOwner) return;
    isOwner = true;
    ipcOnWithReturn(GET, async (reply, key) => reply(await corpConfig.get(key)));
    ipcOn(UPDATE, async (key) => {
      const data = await fetchValue(key);
      broadcast({ eventName: "corpConfig/updateKey", eventData: { key, data }, pushSeq: Date.now() });
    });
  },

  clear: () => values.clear(),
};

/** A value that the engine refuses has a default until it is read again. */
async function fetchValue(key: CorpConfigKey): Promise<unknown> {
  const value = await readValue(key);
  values.set(key, value);
  return value;
}

function readValue(key: CorpConfigKey): Promise<unknown> {
  if (typeof key === "number") return readWatermark(key);
  if (isCorpInfo(key)) return readCorpInfo(key);
  return key === FeatureSwitchKey.isReadReceiptMode ? readReceiptMode() : readSwitch(key);
}

function isCorpInfo(key: FeatureSwitchKey | CorpInfoKey): key is CorpInfoKey {
  return key in CorpInfoKey;
}

async function readWatermark(scene: WatermarkScene): Promise<boolean> {
  const { code, data } = await request("features/isOpenWaterMarkingScence", { scene });
  if (code !== 0) console.warn("[corpConfig] newWaterMarkReq faild!", scene);
  return code === 0 && data.result;
}

async function readReceiptMode(): Promise<boolean> {
  const { code, data } = await request("message/isReadReceiptMode");
  return code === 0 && data.isReadReceiptMode;
}

async function readSwitch(key: FeatureSwitchKey): Promise<boolean | number | string> {
  const { code, data } = await request("features/switch", { key });
  if (code !== 0) console.warn("[corpConfig] switchReq faild!", key);
  return code === 0 && data.data;
}

async function readCorpInfo(key: CorpInfoKey): Promise<unknown> {
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: key });
  if (code !== 0) console.warn("[corpConfig] corpInfoReq default!", key);
  const info: CorpInfo = code === 0 ? data : {};
  switch (key) {
    case "maxTransferFileSize":
      return largestFile(info.maxTransferFileSize);
    case "chatTitleInfo":
    case "waterMarkDisplayField":
      return info;
    default:
      return info[key];
  }
}

/** Asks the window that keeps the settings. If none answers, as before the sign-in, the engine is asked. */
async function askOwner(key: CorpConfigKey): Promise<unknown> {
  const mainId = await ipcGetMainWinId();
  if (!mainId) return fetchValue(key);
  return new Promise((resolve) => {
    const late = setTimeout(() => resolve(fetchValue(key)), ANSWERED_WITHIN_MS);
    ipcSendToWithCallback(mainId, GET, key).then((value) => {
      clearTimeout(late);
      resolve(value ?? undefined);
    });
  });
}
