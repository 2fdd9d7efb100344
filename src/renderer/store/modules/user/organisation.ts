/*
 * Reads settings of the organisation over the bridge and keeps them in the user state through the
 * mutations. Watermark keys take one of two routes: names of a scene go to a request for that
 * scene, other keys to the organisation's record. Either answer is merged into the values already
 * held.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import { WatermarkScene } from "../../../../common/codes/organisation.ts";
import { largestFile } from "../../../../common/limits.ts";
import { error } from "../../../lib/log.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import type { UserMutations, UserState, WatermarkInfo, WatermarkKey } from "./state.ts";

/** Limits and watermarks of the organisation. */
export function organisationActions(state: UserState, mutations: UserMutations) {
  async function getCorpMaxTransferFileSize(): Promise<number> {
    const { code, data } = await requestInTime("profile/getCorpInfo", { corpInfo_key: "maxTransferFileSize" });
    // After a failure `largestFile` gets 0, and its result is stored and returned just as after a
    // success.
    const largest = largestFile(code === 0 ? data?.maxTransferFileSize : 0);
    mutations.SET_MAX_TRANSFER_FILE_SIZE(largest);
    return largest;
  }

  /** Values that could not be read are missing, and are asked for again when they are needed. */
  async function getWatermarkInfo({ infoKey }: { infoKey: WatermarkKey }): Promise<WatermarkInfo | undefined> {
    if (!infoKey) return void error("getWatermarkInfo invalid param");
    const value = await readWatermark(infoKey);
    // The state is read after the wait, so two keys asked for at the same time keep each other's
    // values. An empty answer changes none of them.
    mutations.SET_WATERMARK_INFO({ ...state.watermarkInfo, ...value });
    return state.watermarkInfo;
  }

  return { getCorpMaxTransferFileSize, getWatermarkInfo };
}

async function readWatermark(key: WatermarkKey): Promise<WatermarkInfo> {
  if (isScene(key)) {
    const { code, data } = await request("features/isOpenWaterMarkingScence", { scene: WatermarkScene[key] });
    return code === 0 ? { [key]: data.result } : {};
  }
  const { code, data } = await request("profile/getCorpInfo", { corpInfo_key: key });
  if (code !== 0 || !data) return {};
  if (key !== "waterMarkDisplayField") return key in data ? { [key]: data[key as keyof typeof data] } : {};
  const { waterMarkDisplayFields, waterMarkDisplayField_ids } = data;
  // This one key is answered by two fields, neither of them named like the key.
  return { waterMarkDisplayFields, waterMarkDisplayField_ids };
}

function isScene(key: WatermarkKey): key is keyof typeof WatermarkScene {
  return key in WatermarkScene;
}
