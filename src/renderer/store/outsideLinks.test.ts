import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcSend } from "../../bridge/pageHelpers.ts";
import { openOrganisation } from "../../engine/data/organisation.ts";
import { type Client, createOrganisation } from "../../engine/testing/client.ts";
import { type AppContext, appHelper } from "../lib/appHelper.ts";
import { useUser } from "./modules/User.ts";
import { followLink } from "./outsideLinks.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../../bridge/pageHelpers.ts", async (actual) => ({ ...(await actual<object>()), ipcSend: vi.fn() }));

const organisation = createOrganisation();
const $toast = vi.fn();
const show = vi.fn();
let lin: Client;

beforeAll(async () => {
  appHelper.init({ $toast, $dialog: { show } } as unknown as AppContext);
  lin = await organisation.signedIn("linxiaoyu");
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    const codes = [
      ["one", "single_voip", ["chenzhiyuan"], 1000],
      ["nobody", "single_voip", ["nobody"], 1000],
      ["several", "multi_voip", ["chenzhiyuan", "zhouruotong"], 1000],
      ["late", "single_voip", ["chenzhiyuan"], -1],
    ] as const;
    for (const [code, kind, accounts, seconds] of codes) {
      change.run`INSERT INTO launch_codes VALUES
        (${code}, ${kind}, 7, ${JSON.stringify(accounts)}, unixepoch() + ${seconds})`;
    }
  });
  file.close();
}, 60_000);
afterAll(() => organisation.close());

beforeEach(() => {
  setActivePinia(createPinia());
  useUser().currUserInfo.userId = "20000001" as UserId;
  vi.clearAllMocks();
  vi.mocked(request).mockImplementation(((command: never, args: never) => lin.ask(command, args)) as never);
});

/** The chat to open, or why there is none. */
const found = () => vi.mocked(ipcSend).mock.calls.filter(([name]) => name === "resetCurrentConversation");

test("people who have no chat yet get one, and the same one the next time", async () => {
  const link = "dezaziduze://message?userid=chenzhiyuan;zhouruotong";
  await followLink(link);
  await followLink(link);
  const [[, first] = [], [, second] = []] = found();
  expect(first).toEqual({ conversationId: expect.stringMatching(/^R:/) });
  expect(second).toEqual(first);
});

test.each(["other?userid=chenzhiyuan", "openconversation", "openconversation?chatid=", "launch?type=other"])(
  "%s changes nothing",
  async (link) => {
    await followLink(`dezaziduze://${link}`);
    for (const told of [ipcSend, $toast, show]) expect(told).not.toHaveBeenCalled();
  },
);

test.each([
  ["", "参数错误"],
  ["&launch_code=none", "链接已失效"],
  ["&launch_code=late", "链接已失效"],
  ["&launch_code=nobody", "不存在该用户，无法发起音视频通话"],
  ["&launch_code=one&is_video=1", { tips: "暂不支持" }],
  ["&launch_code=several", { tips: "暂不支持" }],
])("a call asked for with %j is answered", async (parameters, text) => {
  await followLink(`dezaziduze://launch?type=openvoip${parameters}`);
  if (typeof text === "string") expect(show.mock.calls[0]![0].message).toBe(text);
  else expect($toast).toHaveBeenCalledWith(text);
});

test("an engine that never answers is not waited for", async () => {
  vi.useFakeTimers();
  vi.mocked(request).mockReturnValue(new Promise(() => {}));
  const followed = followLink("dezaziduze://openconversation?chatid=1");
  await vi.advanceTimersByTimeAsync(20_000);
  await followed;
  vi.useRealTimers();
  expect(found()).toEqual([["resetCurrentConversation", { err: 1, msg: "网络连接错误，请检查网络" }]]);
});
