import { PUSH_CHANNEL } from "./broadcast.ts";
import type { CallAnswer, CallbackName, CallbackObject, CallSpec } from "./callSpec.ts";
import type { HostChannel, PageListener } from "./channel.ts";
import type { HostMessages } from "./hostMessages.ts";
import type { HostObjects, PageWindow } from "./hostObjects.ts";
import type { HostRequests } from "./hostRequests.ts";
import type { WindowId } from "./ids.ts";
import type { SharedPath, SharedValue } from "./sharedData.ts";
import type { AnyWindowMessage, WindowMessages, WindowQuestions } from "./windowMessages.ts";

type Request = keyof HostRequests;
type Args<Name extends Request> = HostRequests[Name]["args"];
type Answer<Name extends Request> = HostRequests[Name]["answer"];

type Reply<Name extends keyof WindowQuestions> = WindowQuestions[Name]["answer"];
type Returned<Value> = Value | void | Promise<Value | void>;
type MessageName = keyof WindowMessages;
export type WindowListener<Name extends MessageName> = (...args: WindowMessages[Name]) => void;

/** Set by `installPageHelpers`, before any other code of the page runs. */
let host: HostChannel;
let callbackCount = 0;

export function ipcOn<Name extends MessageName>(name: Name, listener: WindowListener<Name>): void {
  host.on(name, listener);
}

/** A page has the same id as its window. */
export function ipcSendTo<Name extends MessageName>(pageId: WindowId, name: Name, ...args: WindowMessages[Name]): void {
  ipcSendMsgByWinId(pageId, name, ...args);
}

export function ipcSend<Name extends keyof HostMessages>(name: Name, ...args: HostMessages[Name]): void {
  host.send(name, ...args);
}

/**
 * Arguments of these requests are left out of error texts, because errors are logged and logs are sent to others. They
 * hold cookies, tickets and what somebody has typed or copied.
 */
const HOLDING_SECRETS: readonly Request[] = ["web_view", "invoke_session_manager", "write_clipboard"];

export async function ipcInvoke<Name extends Request>(name: Name, ...args: Args<Name>): Promise<Answer<Name>> {
  try {
    // The host's end is checked against the same table.
    return (await host.invoke(name, ...args)) as Answer<Name>;
  } catch (cause) {
    const shown = HOLDING_SECRETS.includes(name) ? "…" : JSON.stringify(args);
    throw new Error(`invoke ${name} remote method error with param ${shown}`, { cause });
  }
}

export function ipcInvokeSync<Name extends Request>(name: Name, ...args: Args<Name>): Answer<Name> {
  return host.invokeSync(name, ...args) as Answer<Name>;
}

export function ipcBroadcast(...args: Args<typeof PUSH_CHANNEL>): void {
  order(PUSH_CHANNEL, ...args);
}

export function ipcOnce<Name extends MessageName>(name: Name, listener: WindowListener<Name>): void {
  host.once(name, listener);
}

export function ipcRemoveListener<Name extends MessageName>(name: Name, listener?: WindowListener<Name>): void {
  host.off(name, listener);
}

/** Replaces a function by an object that can be sent to another process. It can be called once from there. */
export function ipcFunctionWarp<Given extends unknown[]>(callback: (...args: Given) => void): CallbackObject;
export function ipcFunctionWarp(callback: unknown): CallbackObject | undefined;
export function ipcFunctionWarp(callback: unknown): CallbackObject | undefined {
  if (!isFunction(callback)) {
    console.error("ipcFunctionWarp receive function only but get", callback);
    return undefined;
  }
  const name: CallbackName = `ipc_callback_${Math.floor(Math.random() * 10)}_${Date.now()}_${callbackCount++}`;
  ipcOnce(name, callback);
  return { name, type: "IPC_FUNCTION_TYPE" };
}

export function ipcSetGlobalAttr<Path extends SharedPath | `sharedObject.${SharedPath}`>(
  path: Path,
  value: SharedValue<Path>,
): Promise<void> {
  return ipcInvoke("set_global_attribute", sharedPath(path), value);
}

export function ipcGetGlobalAttr<Path extends SharedPath | `sharedObject.${SharedPath}`>(
  path: Path,
): Promise<SharedValue<Path>> {
  return ipcInvoke("get_global_attribute", sharedPath(path)) as Promise<SharedValue<Path>>;
}

export async function ipcSendMsgByWinId<Name extends MessageName>(
  id: WindowId,
  name: Name,
  ...args: WindowMessages[Name]
): Promise<void> {
  tellWindow(id, name, ...args);
}

/** Calls methods of one of the host's objects. */
export function ipcCall<Name extends keyof HostObjects, const Spec extends CallSpec<HostObjects[Name]>>(
  name: Name,
  spec: Spec,
): Promise<CallAnswer<HostObjects[Name], Spec>> {
  return ipcInvoke(name, ...([spec] as Args<Name>)) as Promise<CallAnswer<HostObjects[Name], Spec>>;
}

/** Calls methods of another window. Answers nothing when that window is closed. */
export function ipcInvokeWindow<const Spec extends CallSpec<PageWindow>>(
  id: WindowId,
  spec: Spec,
): Promise<CallAnswer<PageWindow, Spec> | undefined> {
  return ipcInvoke("invoke_window", id, spec) as Promise<CallAnswer<PageWindow, Spec> | undefined>;
}

export function ipcInvokeWindowIsDestroyed(id: WindowId): Promise<boolean> {
  return ipcInvoke("invoke_window_isDestroyed", id);
}

export function ipcInvokeMainWindow<const Spec extends CallSpec<PageWindow>>(
  spec: Spec,
): Promise<CallAnswer<PageWindow, Spec>> {
  return ipcCall("invoke_main_window", fittingScreen(spec));
}

export function ipcInvokeCurrentWindow<const Spec extends CallSpec<PageWindow>>(
  spec: Spec,
): Promise<CallAnswer<PageWindow, Spec>> {
  return ipcCall("invoke_current_window", spec);
}

export function ipcGetCurrentWinId(): Promise<WindowId> {
  return ipcInvoke("get_curWinId");
}

export function ipcCloseCurrentWindow(): Promise<void> {
  return ipcCloseWindow();
}

export async function ipcCloseWindow(id?: WindowId): Promise<void> {
  if (id) order("invoke_window", id, "close");
  else order("invoke_current_window", "close");
}

export function ipcGetMainWinId(): Promise<WindowId | undefined> {
  return ipcInvoke("get_mainWinId");
}

export function ipcGetAllWinIds(): Promise<WindowId[]> {
  return ipcInvoke("get_allWinIds");
}

/** Asks another window's page, which has to answer by `ipcOnWithReturn`. */
export async function ipcSendToWithCallback<Name extends keyof WindowQuestions>(
  id: WindowId,
  name: Name,
  ...args: WindowQuestions[Name]["args"]
): Promise<Reply<Name>> {
  const ownId = await ipcGetCurrentWinId();
  return new Promise((resolve) => {
    tellWindow(id, name, ownId, ipcFunctionWarp(resolve), ...args);
  });
}

/** The handler answers by its return value or, if that is nothing, by calling `reply` later. */
export function ipcOnWithReturn<Name extends keyof WindowQuestions>(
  name: Name,
  handler: (reply: (value: Reply<Name>) => void, ...args: WindowQuestions[Name]["args"]) => Returned<Reply<Name>>,
): void {
  host.on(name, async (askerId: WindowId, callback: CallbackObject, ...args: WindowQuestions[Name]["args"]) => {
    let replied = false;
    const reply = (value: Reply<Name>) => {
      if (replied) return;
      replied = true;
      ipcSendMsgByWinId(askerId, callback.name, value);
    };
    const result = await handler(reply, ...args);
    if (result !== undefined) reply(result);
  });
}

export function ipcGetCurrentIsMainWin(): Promise<boolean> {
  return ipcInvoke("get_curIsMainWin");
}

/** Connects the page with the host. Has to run before all other code of the page. */
export function installPageHelpers(channel: HostChannel): void {
  host = channel;
  globalThis.onkeydown = keepZoom;
  const helpers = {
    ipcOn,
    ipcSendTo,
    ipcSend,
    ipcInvoke,
    ipcInvokeSync,
    ipcBroadcast,
    ipcOnce,
    ipcRemoveListener,
    ipcFunctionWarp,
    ipcSetGlobalAttr,
    ipcGetGlobalAttr,
    ipcSendMsgByWinId,
    ipcInvokeWindow,
    ipcInvokeWindowIsDestroyed,
    ipcInvokeMainWindow,
    ipcInvokeCurrentWindow,
    ipcGetCurrentWinId,
    ipcCloseCurrentWindow,
    ipcCloseWindow,
    ipcGetMainWinId,
    ipcGetAllWinIds,
    ipcSendToWithCallback,
    ipcOnWithReturn,
    ipcGetCurrentIsMainWin,
  };
  for (const [name, helper] of Object.entries(helpers)) {
    if (!(name in globalThis)) Reflect.set(globalThis, name, helper);
  }
}

/** For requests whose answer is not needed. */
function order<Name extends Request>(name: Name, ...args: Args<Name>): void {
  ipcInvoke(name, ...args).catch(() => {});
}

/** `message` has been checked against the table by the caller's types. */
function tellWindow(id: WindowId, ...message: unknown[]): void {
  order("send_msg_by_winId", id, ...(message as AnyWindowMessage));
}

function isFunction(value: unknown): value is PageListener {
  return typeof value === "function";
}

function sharedPath(path: string): string {
  return path.startsWith("sharedObject.") ? path : `sharedObject.${path}`;
}

/** Limits the smallest size to that of the screen. */
function fittingScreen<Spec extends CallSpec<PageWindow>>(spec: Spec): Spec {
  if (typeof spec !== "object" || !("setMinimumSize" in spec) || !spec.setMinimumSize) return spec;
  const [width, height] = spec.setMinimumSize;
  return { ...spec, setMinimumSize: [Math.min(width, screen.availWidth), Math.min(height, screen.availHeight)] };
}

function keepZoom(event: Pick<KeyboardEvent, "ctrlKey" | "metaKey" | "code" | "preventDefault">): void {
  const isZoomKey = event.code === "Minus" || event.code === "Equal";
  if (isZoomKey && (event.ctrlKey || event.metaKey)) event.preventDefault();
}
