import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../bridge/ipcBridge.ts";
import type { WorkbenchApp } from "../../bridge/workbench.ts";
import { checkOutLinkOauth, openBrowser, tellForPhones } from "../lib/browserWindows.ts";
import { $permission } from "../lib/permission/permission.ts";
import { OpenSource } from "./appReports.ts";
import { useWorkbench } from "./modules/Workbench.ts";
import { buildTag, onAppClick, onAppDbClick } from "./openingApps.ts";

vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../lib/browserWindows.ts", { spy: true });

const page = { appId: 1, homeUrl: "https://a.example/" } as WorkbenchApp;
const outside = { appId: 2, homeUrl: "https://a.example/?target=outside" } as WorkbenchApp;
const phones = { appId: 3, homeUrl: "zipapp://a" } as WorkbenchApp;
const chat = { appId: 4, homeUrl: "" } as WorkbenchApp;
const meeting = { appId: 10085, homeUrl: "" } as WorkbenchApp;

const opened = () => (useWorkbench().workbenchTagsMap.local ?? []).map(({ tagId }) => tagId);
const reported = (command: string) =>
  vi.mocked(request).mock.calls.flatMap(([name, args]) => ((name as string) === command ? [args] : []));

let mayMeet: boolean;

beforeEach(() => {
  setActivePinia(createPinia());
  useWorkbench().SET_CURRENT_WORKBENCH({ type: "local" });
  vi.mocked(request).mockReset();
  for (const open of [checkOutLinkOauth, openBrowser, tellForPhones]) {
    vi.mocked(open as typeof tellForPhones)
      .mockReset()
      .mockResolvedValue(undefined);
  }
  const { success, noMeetingPermission } = $permission.CODE;
  vi.spyOn($permission, "checkPermission").mockImplementation(async (_, answer) =>
    answer({ code: mayMeet ? success : noMeetingPermission } as Parameters<typeof answer>[0]),
  );
});

test.each([
  { app: page, once: "tab", twice: "window" },
  { app: outside, once: "outside", twice: "outside" },
  { app: phones, once: "phones", twice: "window" }, // the window says the same
  { app: chat, once: "tab", twice: "window" },
  { app: meeting, once: "tab", twice: "tab" },
  { app: meeting, once: "nothing", twice: "nothing", isRefused: true },
])("$app.appId opens as $once, by a double click as $twice", async ({ app, once, twice, isRefused = false }) => {
  mayMeet = !isRefused;
  for (const [open, expected] of [
    [onAppClick, once],
    [onAppDbClick, twice],
  ] as const) {
    useWorkbench().clearTags({ type: "local" });
    vi.clearAllMocks();
    await open(app);
    expect({
      tab: opened().length,
      window: vi.mocked(openBrowser).mock.calls.length,
      outside: vi.mocked(checkOutLinkOauth).mock.calls.length,
      phones: vi.mocked(tellForPhones).mock.calls.length,
    }).toEqual({ tab: 0, window: 0, outside: 0, phones: 0, ...(expected !== "nothing" && { [expected]: 1 }) });
    expect(reported("workbench/reportAppClick")).toEqual([{ isCommonApp: 0 }]);
  }
});

test("a page keeps its address when its application is clicked again, but scripts can change it", async () => {
  const address = () => useWorkbench().workbenchTagsMap.local?.[0]?.homeUrl;
  const further = { ...page, homeUrl: "https://a.example/?a=1" };
  await onAppClick(further, OpenSource.jsApi);
  await onAppClick(page);
  expect(address()).toBe(further.homeUrl);
  await onAppClick(page, OpenSource.jsApi);
  expect([opened(), address()]).toEqual([[1], page.homeUrl]);
});

test("each use is counted once, those by scripts always", async () => {
  for (const app of [chat, chat, page, chat]) await onAppClick(app);
  for (const app of [page, page]) await onAppClick(app, OpenSource.jsApi);
  const uses = [chat, page, chat, page, page];
  expect(reported("workbench/reportAppEvent")).toEqual(
    uses.map((app) => ({ eventType: 3, appId: app.appId, landingType: app === chat ? 1 : 2 })),
  );
});

test("a key figure opens in its own tab beside the application's", () => {
  const figure = { key: "open", value: "3", jumpUrl: "https://a.example/open" };
  expect(buildTag({ ...page, customStyleType: 1 }, figure)).toMatchObject({
    tagId: "1$&&$https://a.example/open",
    subApp: figure,
  });
  expect(buildTag(page, figure).tagId).toBe(1);
});
