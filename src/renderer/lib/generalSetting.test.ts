import { beforeEach, expect, test, vi } from "vitest";
import type { GeneralSetting, PersonalSettings } from "../../bridge/settings.ts";
import { engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import { updateFileDownLoadSetting, updateSettingGenery } from "./generalSetting.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("./corpConfig.ts");
vi.mock("./userSetting.ts", () => ({
  getItem: async (key: keyof PersonalSettings) => items[key],
  setItem: async (key: keyof PersonalSettings, value: unknown) => {
    items = { ...items, [key]: value };
  },
}));

let items: Partial<PersonalSettings>;
let engine: Partial<GeneralSetting>;
let writes: object[];

beforeEach(() => {
  items = {};
  writes = [];
  engineAnswers({
    "profile/OperationGeneralSetting"({ operation, ...change }) {
      if (operation !== "get") writes.push({ operation, ...change });
      Object.assign(engine, change);
      return { data: { ...engine } };
    },
  });
});

test.each([
  ["in MB", 3, 3, [{ operation: "modifyAutoDownloadSize", autoDownloadSize: 3072 }]],
  ["in whole MB", 2048, 2, []],
  ["between two MB", 1536, 1.5, []],
])("the largest automatic download for a size stored %s", async (_, stored, shown, written) => {
  items = { isAutoDownloadFromAdmin: true };
  engine = { isAutoDownload: false, isAutoDownloadFromAdmin: true, autoDownloadSize: stored };
  expect(await updateFileDownLoadSetting()).toMatchObject({ isAutoDownload: false, autoDownloadSize: shown });
  expect(writes).toEqual(written);
});

test("a new rule of the organisation applies once, then the person's own choice", async () => {
  engine = { isAutoDownload: true, isAutoDownloadFromAdmin: false, autoDownloadSize: 9216 };
  expect(await updateFileDownLoadSetting()).toMatchObject({ isAutoDownload: false, autoDownloadSize: 3 });
  await vi.waitFor(() => expect(engine).toMatchObject({ isAutoDownload: false, autoDownloadSize: 3072 }));

  await updateSettingGenery("modifyAutoDownload", "isAutoDownload", true);
  expect(await updateFileDownLoadSetting()).toMatchObject({ isAutoDownload: true });
});

test("a setting that the engine refuses does not change here", async () => {
  engineAnswers({}, { code: 1 });
  expect(await updateFileDownLoadSetting()).toBeUndefined();
  expect(items).toEqual({});
});
