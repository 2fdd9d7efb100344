/*
 * Tests the script API from the outside: messages go in as a frame would send them, and the
 * results that each frame gets back are compared. open() builds a host around a fake view, and
 * each test drives it by call, goTo and leave. Answers of the engine come from one shared object,
 * and tests put promises into it to hold a request open while the page changes. Since handlers are
 * asynchronous, tests wait for a recorded answer before they check that something did not happen.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { ref, shallowRef } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { type EngineAnswer, type EngineAnswers, engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import type { WebFrameMessage, WebPageRights, WebUse } from "../../../../bridge/webView.ts";
import { Event } from "../../../lib/event.ts";
import { pellix } from "../../../lib/pellix.ts";
import { useUser } from "../../../store/modules/User.ts";
import type { WebViewHandle, WebviewNav } from "../webPage.ts";
import { createAgents } from "./agents.ts";
import type { ScriptHost } from "./api.ts";
import type { PageQuestion } from "./questions.ts";
import { createScriptApi } from "./scriptApi.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const [APP, EVIL] = ["https://app.example", "https://evil.example"];

let engine: EngineAnswers;

beforeEach(() => {
  setActivePinia(createPinia());
  useUser().SET_CURRUSER({ userId: "7" as UserId });
  // Tests add their answers after engineAnswers has received this object, so they must change it
  // and not replace it. A new one for each test keeps answers from leaking into the next.
  engine = {};
  engineAnswers(engine, { code: 1 });
});

/** Opens a web page whose frames record the answers that they are sent. */
function open(moved?: { rights: WebPageRights }, changes: Partial<WebViewHandle> = {}) {
  const heard: Record<string, unknown[]> = {};
  // Visits are compared as text. The first call gets number 1, because call raises seq before it
  // returns it.
  let [url, visit, seq] = [`${APP}/`, "1", 0];
  const view = {
    currentUrl: () => url,
    mayUse: async () => true,
    spendClick: async () => true,
    // Only invokeResult is kept. A message for a listener carries onResult instead, so it adds an
    // undefined entry that can be counted but not compared.
    send: async (frame: string, _: string, { invokeResult }: { invokeResult: unknown }) => {
      heard[frame] = [...(heard[frame] ?? []), invokeResult];
    },
    ...changes,
  };
  const loadUrl = vi.fn(async () => {});
  const question = shallowRef<PageQuestion>();
  const nav: Partial<WebviewNav> = {};
  const isMarkWanted = ref(false);
  const surroundings = { view: () => view, loadUrl, option: { moved }, nav, question, isMarkWanted };
  // The cast hides that close and facts are absent, so a test of a function that reads them has to
  // add them.
  const api = createScriptApi(surroundings as unknown as Omit<ScriptHost, "agents">);
  // By default a message comes from the page itself, in sight and after a click. The origin is
  // worked out at each call, so messages after goTo carry the new one.
  function tell(message: object, frame: Partial<WebFrameMessage> = {}) {
    const place = {
      frame: "page",
      isPage: true,
      uses: 0,
      isUsed: true,
      isInSight: true,
      origin: new URL(url).origin,
      visit,
      ...frame,
    };
    api.hear({ channel: "workbenchEvent", args: [message], ...place });
  }
  return {
    tell,
    heard,
    loadUrl,
    nav,
    question,
    leave: api.leave,
    rights: api.rights,
    // Raises the visit, for example from "1" to "2", without calling leave, as happens when the
    // address changes within a document. A test of a real change of page calls leave as well.
    goTo(address: string) {
      [url, visit] = [address, `${Number(visit) + 1}`];
    },
    call(jsApiName: string, params: object = {}, frame: Partial<WebFrameMessage> = {}) {
      tell({ cmdName: "invoke", jsApiName, params, invokeSeq: ++seq }, frame);
      return seq;
    },
  };
}

const mayChoose = (may: boolean) => ({ err_msg: "checkJsApi:ok", checkResult: { chooseImage: may } });

// The pending verification belongs to visit "1", so its late grant goes to that visit's sites and
// the check in visit "2" still finds nothing. Only the second verification, made within visit "2",
// lets the page choose images. The frame of another origin has its own entry and stays without the
// right.
test("a verification that ends after the page was left gives the next page no rights", async () => {
  const check = Promise.withResolvers<EngineAnswer<"workbench/checkJsAPI">>();
  engine["workbench/checkJsAPI"] = check.promise;
  const { call, goTo, heard } = open();
  call("preVerifyJSAPI");
  goTo(`${APP}/#part`);
  call("checkJsApi", { jsApiList: ["chooseImage"] });
  check.resolve({ data: { jsAPIList: ["chooseImage"] } });
  await vi.waitFor(() => expect(heard.page).toEqual([mayChoose(false), { err_msg: "preVerifyJSAPI:ok" }]));
  call("checkJsApi", { jsApiList: ["chooseImage"] });
  call("preVerifyJSAPI");
  await vi.waitFor(() => expect(heard.page).toHaveLength(4));
  call("checkJsApi", { jsApiList: ["chooseImage"] });
  call("checkJsApi", { jsApiList: ["chooseImage"] }, { frame: "advert", origin: EVIL, isPage: false });
  await vi.waitFor(() => expect(heard.advert).toEqual([mayChoose(false)]));
  expect([heard.page?.[2], heard.page?.[4]]).toEqual([mayChoose(false), mayChoose(true)]);
});

test("a page that moves into another window keeps its rights, and the next page does not get them", async () => {
  engine["workbench/checkJsAPI"] = { data: { jsAPIList: ["chooseImage"] } };
  const first = open();
  first.call("preVerifyJSAPI");
  first.tell({ cmdName: "on", jsApiName: "menu:share:appmessage", onSeq: 5 });
  await vi.waitFor(() => expect(first.heard.page).toHaveLength(1));

  // The rights pass through JSON as they must when they leave the window. A Set or Map would
  // arrive there as an empty object, so rights() has to return plain arrays.
  const rights = JSON.parse(JSON.stringify(first.rights()));
  const { call, heard, nav, goTo } = open({ rights });
  call("checkJsApi", { jsApiList: ["chooseImage"] });
  await vi.waitFor(() => expect(heard.page).toEqual([mayChoose(true)]));
  // The moved subscription was replayed when the second API was created, which set nav.forward
  // without any new message of the page.
  nav.forward?.();
  expect(heard.page).toHaveLength(2);
  goTo(`${APP}/#part`);
  call("checkJsApi", { jsApiList: ["chooseImage"] });
  await vi.waitFor(() => expect(heard.page?.[2]).toEqual(mayChoose(false)));
});

// The page is left while the ids of the preselected people are still being looked up. When the
// lookup ends, ask finds that isThere is false and shows nothing, and that call never gets an
// answer. The single answer that is awaited belongs to checkJsApi and shows that the new page is
// being served.
test("a question of a page is never shown over the next one", async () => {
  const people = Promise.withResolvers<EngineAnswer<"profile/exchangeUserId2Vid">>();
  engine["profile/exchangeUserId2Vid"] = people.promise;
  const { call, goTo, leave, question, heard } = open();
  const wanted = { fromDepartmentId: 0, mode: "multi", type: ["user"] };
  call("selectEnterpriseContact", { ...wanted, selectedUserIds: ["chen"] });
  await vi.waitFor(() => expect(request).toHaveBeenCalledWith("profile/exchangeUserId2Vid", expect.anything()));
  goTo(`${EVIL}/`);
  leave();
  people.resolve({ data: { zorbinUserId2UserId: [] } });
  call("checkJsApi");
  await vi.waitFor(() => expect(heard.page).toHaveLength(1));
  expect(question.value).toBeUndefined();
  call("selectEnterpriseContact", wanted);
  await vi.waitFor(() => expect(question.value).toBeDefined());
  leave();
  expect(question.value).toBeUndefined();
});

// The id 5 is remembered for one origin only and comes back as 3000005, the appOpenId in the
// engine's answer. The other origin gets undefined, although the engine would answer in the same
// way.
test("only an application's own site can act as the application", async () => {
  engine["workbench/getCorpAppInfo"] = { data: { appId: 5, appOpenId: 3_000_005, menu: [] } };
  engine["profile/getIsForceAgentConfig"] = { isForceAgentConfig: true };
  const agents = createAgents();
  agents.remember(APP!, 5);
  expect([await agents.idFor(APP!), await agents.idFor(EVIL!)]).toEqual([3_000_005, undefined]);
});

// Out of sight, both opening functions depend on mayUse for "unbidden", which refuses here. In
// sight but without a click, request3rdApp gets through because it needs sight only, while openUrl
// needs a new click. checkJsApi has no such condition.
test.each([
  ["a stranger out of sight", false, true, { openUrl: false, request3rdApp: false, checkJsApi: true }],
  ["a stranger without a click", true, false, { openUrl: false, request3rdApp: true, checkJsApi: true }],
  ["a stranger after a click", true, true, { openUrl: true, request3rdApp: true, checkJsApi: true }],
])("what may be opened by %s", async (_, isInSight, isUsed, wanted) => {
  const started = vi.spyOn(pellix, "openExternal").mockResolvedValue(true);
  onTestFinished(() => started.mockRestore());
  const mayUse = vi.fn(async (_: string, use: WebUse) => use !== "unbidden" && use !== "programs");
  const { call, heard } = open(undefined, { mayUse });
  // Each function is called from a frame of its own name, so that its answer can be found under
  // that name in heard.
  call("openUrl", { url: "https://a.example/", type: 1 }, { isInSight, isUsed, frame: "openUrl" });
  call("checkJsApi", {}, { isInSight, isUsed, frame: "checkJsApi" });
  call("request3rdApp", { scheme: "tel" }, { isInSight, isUsed, frame: "request3rdApp" });
  await vi.waitFor(() => expect(Object.keys(heard)).toHaveLength(3));
  // Searches the whole text, because checkJsApi reports its status in err_msg and openUrl in
  // errMsg.
  const isOk = (name: string) => JSON.stringify(heard[name]).includes(`${name}:ok`);
  // Refused by the person at last, but only if the page could ask.
  const hasAsked = mayUse.mock.calls.some(([, use]) => use === "programs");
  const found = { openUrl: isOk("openUrl"), request3rdApp: hasAsked, checkJsApi: isOk("checkJsApi") };
  expect(found).toEqual(wanted);
});

// All twelve calls carry the same uses value and spendClick agrees each time, so it is the limit
// on attention that refuses the last two. They are answered too, as failures.
test("an application opens ten windows before the next click", async () => {
  const started = vi.spyOn(pellix, "openExternal").mockResolvedValue(true);
  onTestFinished(() => started.mockRestore());
  const { call, heard } = open();
  for (let count = 0; count < 12; count++) call("openUrl", { url: "https://a.example/", type: 1 });
  await vi.waitFor(() => expect(heard.page).toHaveLength(12));
  expect(started).toHaveBeenCalledTimes(10);
});

// The verification has number 1 and stays open, and request3rdApp has number 2. The events 1 and 3
// match no waiting call, the first 2 ends the right one, and the second 2 finds it already
// removed. So the page hears exactly one answer.
test("an answer of another program ends only the call that waits for it", async () => {
  const started = vi.spyOn(pellix, "openExternal").mockResolvedValue(true);
  const { call, heard } = open();
  const slow = Promise.withResolvers<EngineAnswer<"workbench/checkJsAPI">>();
  engine["workbench/checkJsAPI"] = slow.promise;
  const other = call("preVerifyJSAPI");
  const seq = call("request3rdApp", { scheme: "tel", param: "a" });
  await vi.waitFor(() => expect(started).toHaveBeenCalledExactlyOnceWith(`tel://dezaziduze?seq=${seq}&param=a`));
  for (const answered of [other, seq + 1, seq, seq]) Event.$emit("3rdcallback", { seq: String(answered) });
  await vi.waitFor(() => expect(heard.page).toEqual([{ errMsg: "request3rdApp:ok" }]));
});

// An address without a query gets a "?" before the parameters, one with a query is continued by
// "&", and without parameters it stays as it is.
test.each([
  ["https://a.example/", "b=1", "https://a.example/?b=1"],
  ["https://a.example/?c=2", "&b=1", "https://a.example/?c=2&b=1"],
  ["https://a.example/", undefined, "https://a.example/"],
])("an application at %s replaces the page, with the parameters %s", async (homeUrl, extended_param, address) => {
  engine["workbench/getCorpAppInfoWithAgentId"] = { data: { appId: 5, homeUrl } };
  const { call, heard, loadUrl } = open();
  call("openEnterpriseApp", { agentid: "3000005", open_type: "current_window", extended_param });
  await vi.waitFor(() => expect(heard.page).toEqual([{ errMsg: "openEnterpriseApp:ok" }]));
  expect(loadUrl).toHaveBeenCalledExactlyOnceWith(address);
});

test("an application that is found after its page was left does not replace the next page", async () => {
  const found = Promise.withResolvers<EngineAnswer<"workbench/getCorpAppInfoWithAgentId">>();
  engine["workbench/getCorpAppInfoWithAgentId"] = found.promise;
  const { call, heard, leave, loadUrl } = open();
  call("openEnterpriseApp", { agentid: "3000005", open_type: "current_window" });
  await vi.waitFor(() =>
    expect(request).toHaveBeenCalledWith("workbench/getCorpAppInfoWithAgentId", expect.anything()),
  );
  leave();
  found.resolve({ data: { appId: 5, homeUrl: "https://a.example/" } });
  // The call still gets its answer after the page was left. Waiting for it matters, as loadUrl
  // would otherwise be checked before the handler has finished.
  await vi.waitFor(() => expect(heard.page).toHaveLength(1));
  expect(loadUrl).not.toHaveBeenCalled();
});
