/*
 * Follows a translated text while the drive's names in the store are set, replaced from outside
 * and reset.
 */
import { expect, test, vi } from "vitest";
import { t } from "../../lib/translator.ts";
import { pinia, replaceState } from "../rootState.ts";
import { useCabora } from "./Cabora.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("texts use the organisation's name for the drive, also if that arrives with another window's state", () => {
  const drive = useCabora(pinia);
  drive.SET_CUSTOM_NAME({ caboraName: "云盘", notaroName: "文档" });
  expect([t("保存到Cabora"), t("Notaro存储")]).toEqual(["保存到云盘", "文档存储"]);
  // Nothing is awaited before the next check, so the store's watcher must pass the name on
  // synchronously.
  replaceState({ Cabora: { ...pinia.state.value.Cabora, caboraName: "网盘" } });
  expect(t("保存到Cabora")).toBe("保存到网盘");
  drive.RESET_CABORA_STATE();
  expect(t("保存到Cabora")).toBe("保存到Cabora");
});
