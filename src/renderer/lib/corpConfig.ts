import { ipcBridge } from "../../bridge/ipcBridge.ts";
import type { DataOf } from "../../bridge/native.ts";
import {
  ipcGetMainWinId,
  ipcOn,
  ipcOnWithReturn,
  ipcSendMsgByWinId,
  ipcSendToWithCallback,
} from "../../bridge/pageHelpers.ts";
import { CorpInfoKey, type FeatureSwitchKey } from "../../common/codes/organisation.ts";

/** Read receipts are asked for by a command of their own. */
type Switch = Exclude<FeatureSwitchKey, "isReadReceiptMode">;
type Key = Switch | CorpInfoKey;
type CorpInfo = DataOf<"profile/getCorpInfo">;

type Value<Name extends Key> = Name extends "chatTitleInfo" | "waterMarkDisplayField"
  ? CorpInfo
  : Name extends keyof CorpInfo
    ? CorpInfo[Name]
    : boolean | number | string;

const GET = "MAIN_RENDER_CORPCONFIG";
const UPDATE = "UPDATE_CORPCONFIG_WITH_KEY";
const ANSWERED_WITHIN_MS = 1000;
const LARGEST_FILE = 2 ** 31;

const { request, broadcast } = new ipcBridge();
const values = new Map<Key, unknown>();
let isOwner = false;

/** What the organisation has set. The main window asks the engine once and remembers it for all windows. */
export const corpConfig = {
  async get<Name extends Key>(key: Name): Promise<Value<Name>> {
    if (!isOwner) return (await askOwner(key)) as Value<Name>;
    return (values.has(key) ? values.get(key) : await fetchValue(key)) as Value<Name>;
  },

  /** With a value: remembers it. With a key alone: asks for it again. With neither: asks for everything again. */
  async updateCorpConfig<Name extends Key>(key?: Name, value?: Value<Name>): Promise<void> {
    if (key && value !== undefined) values.set(key, value);
    else if (key) await fetchValue(key);
    else {
      await Promise.all(Array.from(values.keys(), fetchValue));
      broadcast({ eventName: "corpConfig/allUpdate", eventData: {}, pushSeq: Date.now() });
    }
  },

  /** From any window: the value has changed, and all windows shall know it. */
  async needUpdateConfigWithKey(key: Key): Promise<void> {
    const mainId = await ipcGetMainWinId();
    if (mainId) ipcSendMsgByWinId(mainId, UPDATE, key);
  },

  /** Makes this window the one that the others ask. */
  register(): void {
    if (isOwner) return;
    isOwner = true;
    ipcOnWithReturn(GET, async (reply, key: Key) => reply(await corpConfig.get(key)));
    ipcOn(UPDATE, async (key: Key) => {
      const data = await fetchValue(key);
      broadcast({ eventName: "corpConfig/updateKey", eventData: { key, data }, pushSeq: Date.now() });
    });
  },

  clear: () => values.clear(),
};

/** What the engine refuses has a default until it is asked for again. */
async function fetchValue(key: Key): Promise<unknown> {
  const value = await (isCorpInfo(key) ? readCorpInfo(key) : readSwitch(key));
  values.set(key, value);
  return value;
}

function isCorpInfo(key: Key): key is CorpInfoKey {
  return key in CorpInfoKey;
}

async function readSwitch(key: Switch): Promise<Value<Switch>> {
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
      return info.maxTransferFileSize && info.maxTransferFileSize > 0 ? info.maxTransferFileSize : LARGEST_FILE;
    case "chatTitleInfo":
    case "waterMarkDisplayField":
      return info;
    default:
      return info[key];
  }
}

/** Without an owner that answers, as before the sign-in, the engine does. */
async function askOwner(key: Key): Promise<unknown> {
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
