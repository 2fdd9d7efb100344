import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcSend } from "../../bridge/pageHelpers.ts";
import { openOrganisation } from "../../engine/data/organisation.ts";
import { type Client, createOrganisation } from "../../engine/testing/client.ts";
import { type AppContext, appHelper } from "../lib/appHelper.ts";
import { askedChat } from "./askedChat.ts";
import { useUser } from "./modules/User.ts";
import { followLink } from "./outsideLinks.ts";
import { checkAndOpenMultiVoip, checkAndOpenVoip } from "./voipUtil.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("./voipUtil.ts");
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
  vi.mocked(request).mockImplementation((command, args) => lin.ask(command, args));
});

/** The conversation to open, or the reason why there is none. */
const found = () => vi.mocked(ipcSend).mock.calls.filter(([name]) => name === "resetCurrentConversation");

test("people without a common chat get one if the person agrees, and the same one the next time", async () => {
  const link = "dezaziduze://message?userid=chenzhiyuan;zhouruotong;gaoyuanhang";
  const followed = followLink(link);
  await vi.waitFor(() =>
    expect(askedChat.value?.chat).toMatchObject({ title: "创建群聊", topInfo: "有链接要求创建 4 人的群聊" }),
  );
  askedChat.value?.answer(false);
  await followed;
  expect(found()).toEqual([]);

  const again = followLink(link);
  await vi.waitFor(() => expect(askedChat.value).toBeDefined());
  askedChat.value?.answer(true);
  await again;
  await followLink(link);
  const [[, first] = [], [, second] = []] = found();
  expect(first).toEqual({ conversationId: expect.stringMatching(/^R:/) });
  expect(second).toEqual(first);
});

test.each(["other?userid=chenzhiyuan", "openconversation", "openconversation?chatid=", "launch?type=other"])(
  "%s has no effect",
  async (link) => {
    await followLink(`dezaziduze://${link}`);
    for (const told of [ipcSend, $toast, show]) expect(told).not.toHaveBeenCalled();
  },
);

test.each([
  ["", "参数错误"],
  ["&launch_code=none", "链接已失效"],
  ["&launch_code=late", "链接已失效"],
])("a call asked for with %j is refused", async (parameters, text) => {
  await followLink(`dezaziduze://launch?type=openvoip${parameters}`);
  expect(show.mock.calls[0]![0].message).toBe(text);
});

test("a code for a call calls the people it stands for", async () => {
  const launch = "dezaziduze://launch?type=openvoip&launch_code=";
  for (const code of ["nobody", "one&is_video=1", "several"]) await followLink(launch + code);
  const chen = await idOf("chenzhiyuan");
  expect(vi.mocked(checkAndOpenVoip).mock.calls).toEqual([
    [{ novid: true }],
    [{ userId: chen, type: 1, isVideo: "1" }],
  ]);
  const called = [
    { user_id: "chenzhiyuan", vid: chen },
    { user_id: "zhouruotong", vid: await idOf("zhouruotong") },
  ];
  expect(vi.mocked(checkAndOpenMultiVoip).mock.calls).toEqual([[called, "7", "0"]]);
});

async function idOf(account: string): Promise<unknown> {
  const { data } = await lin.ask("profile/exchangeUserId2Vid", { userIds: [account] });
  return data.zorbinUserId2UserId?.flatMap((pair) => Object.values(pair))[0];
}

test("a link does not wait for an engine that never answers", async () => {
  vi.useFakeTimers();
  vi.mocked(request).mockReturnValue(new Promise(() => {}));
  const followed = followLink("dezaziduze://openconversation?chatid=1");
  await vi.advanceTimersByTimeAsync(20_000);
  await followed;
  vi.useRealTimers();
  expect(found()).toEqual([["resetCurrentConversation", { err: 1, msg: "网络不可用，请稍后再试" }]]);
});
