import { beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { fromText, toText } from "../../common/wire.ts";
import { createSettings } from "../../main/settingsDocument.ts";
import * as userSetting from "./userSetting.ts";

vi.mock("../../bridge/pageHelpers.ts", () => ({ ipcInvoke: vi.fn() }));

const ANN = "7" as UserId;
const BOB = "8" as UserId;
let stored: string;

/** The page uses the host's real settings. */
beforeEach(() => {
  stored = "";
  const settings = createSettings({
    store: {
      read: async () => stored,
      write: async (text) => {
        stored = text;
        return true;
      },
      setAside: async () => true,
    },
    publish: () => {},
    log: () => {},
  });
  vi.mocked(ipcInvoke).mockImplementation(async (name, ...args) => {
    const [arg] = JSON.parse(toText(args));
    return fromText(toText((await (name === "read_user_setting" ? settings.load(arg) : settings.apply(arg))) ?? null));
  });
});

test("there are no personal settings before the first sign-in", async () => {
  await userSetting.setItem("isShowTips", true);
  expect(await userSetting.get()).toBe("");
  expect(await userSetting.getItem("isShowTips")).toBeUndefined();
  expect(stored).toBe("");
});

test("each person has separate settings", async () => {
  await userSetting.setWith("lastLoginUserId", ANN);
  await userSetting.setItem("langSetting", "zh_HK");
  await userSetting.setItem("isShowTips", true);
  await userSetting.setWith("lastLoginUserId", BOB);
  expect(await userSetting.getItem("langSetting")).toBeUndefined();
  await userSetting.set({ langSetting: "en_US" });
  await userSetting.set("");

  expect(await userSetting.get()).toEqual({ langSetting: "en_US" });
  expect(await userSetting.getWith(ANN)).toEqual({ langSetting: "zh_HK", isShowTips: true });

  await userSetting.delItem("langSetting");
  expect(await userSetting.get()).toEqual({});
  await userSetting.del();
  expect(await userSetting.get()).toBeUndefined();
});

test("settings of the installation can be stored, read and deleted", async () => {
  await userSetting.setWith("homeChat", 300);
  expect(await userSetting.getWith("homeChat")).toBe(300);
  await userSetting.delWith("homeChat");
  expect(await userSetting.getWith("homeChat")).toBeUndefined();
});

test.each(["", "   "])("nothing is stored for a person with the id %j", async (id) => {
  await userSetting.setWith(id as UserId, { isShowTips: true });
  expect(await userSetting.getWith(id as UserId)).toBeUndefined();
  expect(stored).toBe("");
});

test("values stored by another program are read after a reload", async () => {
  await userSetting.setWith("homeChat", 300);
  stored = '{"homeChat":400}';
  expect(await userSetting.getWith("homeChat")).toBe(300);
  await userSetting.setWith("homeEditor", 200, true);
  expect(JSON.parse(stored)).toEqual({ homeChat: 400, homeEditor: 200 });
});

test("changes keep their order although nobody waits for them, also around a reload", async () => {
  await Promise.all([
    userSetting.setWith("homeChat", 1, true),
    userSetting.setWith("homeEditor", 2),
    userSetting.setWith("homeChat", 3),
    userSetting.getWith("homeChat", true).then((value) => expect(value).toBe(3)),
  ]);
  expect(JSON.parse(stored)).toEqual({ homeChat: 3, homeEditor: 2 });
});
