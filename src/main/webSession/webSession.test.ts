import { expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import type { WebCookie, WebJudges, WebPermission, WebRequest } from "../../shell/webSession.ts";
import { fakeWindow } from "../fakeShell.ts";
import type { NativeBridge } from "../nativeBridge.ts";
import { createRequestTable } from "../requestTable.ts";
import { serveWebSession } from "./webSession.ts";

vi.mock("../openExternal.ts", () => ({ openExternal: vi.fn(async () => {}) }));

const OWN = "http://127.0.0.4:9000";
const window = fakeWindow(1);

/** An engine that knows one site, and a browser that records what it is told. */
function start(answers: Record<string, unknown> = {}) {
  const cookies: WebCookie[] = [];
  const listeners = new Map<string, (args: unknown, answer: unknown) => unknown>();
  const logs: string[] = [];
  const engine = {
    "workbench/replaceUrl": ({ url }: { url: string }) =>
      url.startsWith(OWN)
        ? { code: 0, data: { url: `${url}${url.includes("?") ? "&" : "?"}cst=C&deviceid=D`, st: "S", vid: "7" } }
        : { code: 1 },
    "workbench/checkOAuth": () => ({ code: 0, data: { needOAuth: false, redirectUrl: "" } }),
    "workbench/getWorkbenchApps": () => ({
      code: 0,
      data: { groupAppMap: { 1: [{ homeUrl: "https://app.example/home" }, { homeUrl: "zipapp://phones/only" }] } },
    }),
    "cabora/notaroSession": () => ({ code: 0, data: { skey: "k", sid: "s", vid: "v", corpId: "c" } }),
    "profile/replaceAdminIpOrDomain": ({ url }: { url: string }) => ({
      code: 0,
      data: { url: url.replace("http://server.invalid", OWN) },
    }),
    ...answers,
  } as Record<string, (args: unknown) => unknown>;
  const invoke = async (command: string, args: unknown) => engine[command]?.(args);
  const bridge = {
    addonInvoke: invoke,
    onPageCommand: (command: string, heard: () => unknown) => listeners.set(command, heard),
    writeMainLog: (text: string) => logs.push(text),
  } as unknown as NativeBridge;
  const session = {
    judges: undefined as WebJudges | undefined,
    serve(judges: WebJudges) {
      this.judges = judges;
    },
    setProxy: vi.fn(async () => {}),
    setCookies: async (set: readonly WebCookie[]) => void cookies.push(...set),
    clear: vi.fn(async () => {}),
    inSight: vi.fn(async () => true),
  };
  const ask = vi.fn(async () => ({ index: 0 }));
  const table = createRequestTable();
  serveWebSession({ table, session, bridge, ask });
  const judges = session.judges!;
  const judge = (url: string, request: Partial<WebRequest> = {}) =>
    judges.judge({
      view: 1,
      url,
      kind: "page",
      headers: {},
      currentUrl: "",
      uses: 0,
      isUsed: false,
      isInSight: true,
      ...request,
    });
  /** Prepares an address as our pages do before they load it. */
  async function prepare(url: string): Promise<string> {
    const args = { userId: "7" as UserId, url };
    const answer = (await invoke("workbench/replaceUrl", args)) as { code: number; data?: { url: string } };
    await listeners.get("workbench/replaceUrl")?.(args, answer);
    return answer.data?.url ?? url;
  }
  return { cookies, logs, judges, judge, prepare, session, ask, listeners, table };
}

const given = (cookies: readonly WebCookie[]) =>
  cookies
    .filter(({ expires }) => expires === undefined)
    .map(({ url, name, value }) => `${new URL(url).host} ${name}=${value}`);

test("sign-in values are sent once, only to the address that they were made for", async () => {
  const { judge, prepare, cookies, logs } = start();
  await judge(await prepare("https://news.example/?cst=C"));
  await judge(`${OWN}/other`);
  expect(cookies).toEqual([]);
  const ready = await prepare(`${OWN}/101`);
  await judge(`${ready}#top`);
  await judge(ready);
  expect(given(cookies)).toEqual([
    ...["qzapp.vid=7", "qzapp.st=S", "qzapp.cst=C", "qzapp.deviceid=D", "qzapp.seesionKey="].map(
      (pair) => `127.0.0.4:9000 ${pair}`,
    ),
  ]);
  expect(logs.join()).not.toMatch(/[SCD7]\b/);
});

test("the session for documents is sent only to the organisation's server", async () => {
  const { judge, prepare, cookies } = start();
  await judge("https://evil.example/?a=1&fromCabora=true");
  expect(cookies).toEqual([]);
  await judge(await prepare(`${OWN}/cgi-bin/doc/1?a=1&fromCabora=true`));
  expect(given(cookies)).toEqual(["skey=k", "sid=s", "vid=v"].map((pair) => `127.0.0.4:9000 ndoc_${pair}`));
});

test.each([
  ["tells from where", { Referer: `${OWN}/a?b=1` }, undefined],
  ["tells a ticket too", { Referer: `${OWN}/a?b=1&cst=C` }, `${OWN}/`],
  ["comes from a stranger", { Referer: "https://b.example/?code=1" }, undefined],
  ["tells nothing", {}, `${OWN}/`],
])("the referring address sent with a request that %s", async (_, headers: Record<string, string>, Referer) => {
  const { judge, prepare } = start();
  await prepare(`${OWN}/`);
  const answer = await judge("https://a.example/", { headers, currentUrl: `${OWN}/now?cst=C` });
  expect(answer).toEqual({ kind: "goOn", headers: Referer ? { Referer } : {} });
});

test("an address that needs a sign-in is opened by the organisation's sign-in page", async () => {
  const checked: string[] = [];
  const { judge, prepare, cookies } = start({
    "workbench/checkOAuth": ({ url }: { url: string }) => {
      checked.push(url);
      if (url.includes("never")) return { code: 75, data: { needOAuth: false, redirectUrl: "" } };
      return { code: 0, data: { needOAuth: true, redirectUrl: url.includes("lost") ? "" : `${OWN}/sign-in` } };
    },
  });
  await prepare("https://a.example/");
  expect(await judge("https://a.example/b#KELVO_redirect")).toEqual({
    kind: "redirect",
    url: `${OWN}/sign-in?cst=C&deviceid=D`,
  });
  await judge(`${OWN}/sign-in?cst=C&deviceid=D`);
  expect(given(cookies)).toContain("127.0.0.4:9000 qzapp.st=S");
  expect(await judge("https://a.example/b?u=#kelvo_redirect&x")).toMatchObject({ kind: "goOn" });
  expect(await judge("https://a.example/lost#kelvo_redirect")).toMatchObject({ kind: "goOn" });
  const headers = { "User-Agent": "Browser kelvo/1 Quillet/1.0.0 organization/a" };
  expect(await judge("https://a.example/never#mivora_redirect", { headers })).toMatchObject({
    headers: { "User-Agent": "Browser kelvo/1 organization/a" },
  });
  expect(checked).toHaveLength(3);
});

test("a page of the organisation that was opened before its sites moved to another port loads from there", async () => {
  const { judge } = start({
    "profile/replaceAdminIpOrDomain": ({ url }: { url: string }) => ({
      code: 0,
      data: { url: url.replace(":8000", ":9000") },
    }),
  });
  expect(await judge("http://127.0.0.4:8000/101#top")).toMatchObject({ kind: "redirect", url: `${OWN}/101#top` });
  expect(await judge(`${OWN}/101#top`)).toMatchObject({ kind: "goOn" });
  expect(await judge("https://a.example:8000/")).toMatchObject({ kind: "goOn" });
  const away = start({ "profile/replaceAdminIpOrDomain": () => ({ code: 1, data: { message: "no" } }) });
  await expect(away.judge(`${OWN}/101`)).rejects.toThrow("No address");
});

test("only top-level pages lead out of the client, and those of strangers not by themselves", async () => {
  const { judge } = start();
  const url = "https://a.example/?target=out";
  expect(await judge(url, { kind: "document" })).toMatchObject({ kind: "goOn" });
  expect(await judge(url)).toEqual({ kind: "refuse", closesView: true });
  const { openExternal } = await import("../openExternal.ts");
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalledExactlyOnceWith(url));
  expect(await judge(url, { currentUrl: "https://app.example/" })).toEqual({ kind: "refuse", closesView: true });
  expect(await judge(url, { currentUrl: "https://b.example/" })).toEqual({ kind: "refuse" });
});

const PROXY = {
  proxyType: "http",
  proxyServerAddress: "proxy.example",
  proxyServerPort: 8080,
  proxyInnerBrowser: true,
  proxyUseBrowser: false,
  proxyAccount: "lin",
  proxyPassword: "secret",
  proxyHasSmartProxy: false,
  proxySamrtServerAddress: "smart.example",
  proxySmartServerPort: 81,
  proxyHeaderSmartProxyFlag: "flag",
};
const server = (host: string, port: number, scheme = "http") => ({ mode: "server", scheme, host, port });

test.each([
  ["one of the person's", {}, server("proxy.example", 8080), { username: "lin", password: "secret" }],
  [
    "another kind",
    { proxyType: "sock5s" },
    server("proxy.example", 8080, "socks5"),
    { username: "lin", password: "secret" },
  ],
  ["the organisation's", { proxyHasSmartProxy: true }, { ...server("smart.example", 81), mark: "flag" }, undefined],
  ["one for messages alone", { proxyInnerBrowser: false }, { mode: "direct" }, undefined],
  ["the desktop's", { proxyType: "", proxyUseBrowser: true }, { mode: "system" }, undefined],
  ["none", { proxyType: "" }, { mode: "direct" }, undefined],
])("a proxy: %s", async (_, changes, proxy, account) => {
  const { listeners, session, judges, logs } = start({
    "setting/getProxyInfo": () => ({ code: 0, data: { ...PROXY, ...changes } }),
  });
  await listeners.get("setting/setProxy")?.({}, {});
  expect(session.setProxy).toHaveBeenCalledExactlyOnceWith(proxy);
  expect(await judges.proxyAccount("http://proxy.example:8080")).toEqual(account);
  for (const stranger of ["http://proxy.example", "http://evil.example:8080", "https://proxy.example:8443"]) {
    expect(await judges.proxyAccount(stranger)).toBeUndefined();
  }
  expect(logs.join()).not.toContain("secret");
});

test("the organisation's sites may use camera and location, others after one question for each visit", async () => {
  const { judges, prepare, ask } = start();
  await prepare(`${OWN}/`);
  const mayUse = (origin: string, permissions: WebPermission[] = ["camera"]) =>
    judges.mayUse({ window, view: 1, origin, permissions });
  expect([await mayUse(OWN), await mayUse("https://app.example", ["notifications"])]).toEqual([true, true]);
  expect(ask).not.toHaveBeenCalled();

  const stranger = "https://a.example";
  expect(await mayUse(stranger, ["notifications"])).toBe(false);
  expect(await mayUse("null")).toBe(false);
  expect(await Promise.all([mayUse(stranger), mayUse(stranger)])).toEqual([true, true]);
  expect(ask).toHaveBeenCalledTimes(1);
  expect(await mayUse(stranger, ["camera", "microphone"])).toBe(true);
  expect(ask).toHaveBeenLastCalledWith(
    window,
    expect.objectContaining({ message: expect.stringMatching("你的麦克风$") }),
  );
  expect(await mayUse(stranger, ["microphone"])).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
  judges.visitEnded(1);
  ask.mockResolvedValueOnce({ index: 1 });
  expect([await mayUse(stranger), await mayUse(stranger)]).toEqual([false, false]);
  expect(ask).toHaveBeenCalledTimes(3);

  // Two sites that open each other begin a new visit each time.
  ask.mockResolvedValue({ index: 1 });
  for (let visit = 0; visit < 20; visit++) {
    judges.visitEnded(1);
    expect(await mayUse(stranger)).toBe(false);
  }
  expect(ask).toHaveBeenCalledTimes(7);
});

test.each([
  ["http://server.invalid/", true],
  ["https://app.example/", false],
])("only servers of the organisation with an application are trusted: %s", async (homeUrl, isTrusted) => {
  const apps = { code: 0, data: { groupAppMap: { 1: [{ homeUrl }] } } };
  const { judges } = start({ "workbench/getWorkbenchApps": () => apps });
  expect(await judges.mayUse({ window, view: 1, origin: OWN, permissions: ["notifications"] })).toBe(isTrusted);
});

test("questions of pages are asked one by one while they are visible, and not after the page was left", async () => {
  const { judges, ask, session } = start();
  const mayUse = (origin: string) => judges.mayUse({ window, view: 1, origin, permissions: ["camera"] });
  const seen = Promise.withResolvers<boolean>();
  session.inSight.mockReturnValue(seen.promise);
  const answer = Promise.withResolvers<{ index: number }>();
  ask.mockReturnValueOnce(answer.promise);
  const first = mayUse("https://a.example");
  const second = mayUse("https://b.example");
  await new Promise((later) => setTimeout(later));
  expect(ask).not.toHaveBeenCalled();
  seen.resolve(true);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(1));
  judges.visitEnded(1);
  answer.resolve({ index: 0 });
  expect([await first, await second]).toEqual([true, false]);
  expect(ask).toHaveBeenCalledTimes(1);
});

test("only the organisation's own port on this machine belongs to its sites", async () => {
  const { judges } = start();
  const found = [
    "http://127.0.0.8:9000/a",
    "http://127.0.0.4:9001/",
    "http://localhost:9000/",
    "http://128.0.0.4:9000/",
  ];
  expect(await Promise.all(found.map(judges.isOwnSite))).toEqual([true, false, false, false]);
});
