import type { HotKeyAction, HotKeyResult, HotKeys } from "../bridge/hotKeys.ts";
import { acceleratorText } from "../common/accelerator.ts";
import { createQueue } from "../common/queue.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

/** Ends remote control from any program: the person who is being helped may not be able to use the pointer. */
const END_REMOTE = "Shift+Escape";

interface Surroundings {
  shell: Pick<Shell, "hotKeys">;
  table: RequestTable;
  mainWindow(): ShellWindow | undefined;
  presentMainWindow(): void;
}

/** The hot keys that work in every program. */
export function serveHotKeys({ shell, table, mainWindow, presentMainWindow }: Surroundings) {
  const { hotKeys } = shell;
  const actions: Record<HotKeyAction, () => void> = {
    openMainWindow: () => {
      const window = mainWindow();
      if (window?.isFocused()) window.send("focusNewMessageOrHideWindow");
      else presentMainWindow();
    },
    screenShot: () => mainWindow()?.send("screenshotShortCutInvoke"),
    focusSearch: () => {
      if (!mainWindow()?.isFocused()) presentMainWindow();
      mainWindow()?.send("focusSearch");
    },
  };
  const known = Object.keys(actions) as HotKeyAction[];
  const bound = new Map<HotKeyAction, string>();
  /**
   * The window in which the person is choosing new hot keys. The client's own ones are off meanwhile, or the window
   * would not hear them.
   */
  let recording: ShellWindow | undefined;
  /** Hot keys that belong to no setting, with what they do. They are bound only while somebody needs them. */
  const boundForAWhile = new Map<string, Set<() => void>>();
  /** Changes run one after the other, because several windows may ask for them at the same time. */
  const inTurn = createQueue(1);

  async function isFree(keys: string): Promise<boolean> {
    if ([...bound.values()].includes(keys) || !(await hotKeys.bind(keys))) return false;
    await hotKeys.release(keys);
    return true;
  }

  async function take(action: HotKeyAction, accelerator: string): Promise<boolean> {
    const keys = accelerator && acceleratorText(accelerator);
    if (keys && !(await isFree(keys))) return false;
    if (keys) bound.set(action, keys);
    if (keys && !recording) await hotKeys.bind(keys);
    if (action === "screenShot") {
      sharedObject.key_screenshot = accelerator;
      mainWindow()?.send("screenShortCutRegister", accelerator);
    }
    return true;
  }

  /** When a wanted hot key is taken by another program, the old one stays. */
  async function change(wanted: HotKeys): Promise<HotKeyResult> {
    const before = new Map(bound);
    const changed = known.filter((action) => wanted[action] !== undefined);
    for (const action of changed) letGo(action);
    const conflictInfo: HotKeyResult["conflictInfo"] = {};
    for (const action of changed) if (!(await take(action, wanted[action]!))) conflictInfo[action] = true;
    for (const action of changed) if (conflictInfo[action]) await take(action, before.get(action) ?? "");
    return { isOk: Object.keys(conflictInfo).length === 0, conflictInfo };
  }

  function letGo(action: HotKeyAction): void {
    const keys = bound.get(action);
    bound.delete(action);
    if (keys) hotKeys.release(keys);
  }

  function hold(window: ShellWindow | undefined): Promise<void> {
    return inTurn(async () => {
      if (recording === window) return;
      recording?.off("blur", giveBack);
      recording?.off("closed", giveBack);
      recording = window;
      window?.on("blur", giveBack);
      window?.on("closed", giveBack);
      for (const keys of bound.values()) {
        if (window) hotKeys.release(keys);
        else await hotKeys.bind(keys);
      }
    });
  }
  const giveBack = () => void hold(undefined);

  /** Of the settings only the hot keys. Beside each one the settings also store whether the person has chosen it. */
  function onlyKeys(settings: Partial<Record<string, string | 1>> = {}): HotKeys {
    const keys = known.map((action) => [action, settings[action]]);
    return Object.fromEntries(keys.filter(([, key]) => typeof key === "string"));
  }

  hotKeys.onPress((pressed) => {
    for (const [action, keys] of bound) if (keys === pressed) actions[action]();
    for (const act of boundForAWhile.get(pressed) ?? []) act();
  });

  table.listen({
    bindHotKeys: (_, wanted) => void inTurn(() => change(onlyKeys(wanted))),
    holdHotKeys: ({ window }, isHeld) => void hold(isHeld ? window : undefined),
  });
  table.answer({
    bindUserSettingHotKeys: (_, { hotKeys }) => inTurn(() => change(onlyKeys(hotKeys))),
    tryBindUserSettingHotKey: (_, { editkey, hotKey }) => inTurn(() => change(onlyKeys({ [editkey]: hotKey }))),
    invoke_globalShortcut: (_, { isRegistered: keys }) =>
      inTurn(async () => ({ isRegistered: !(await isFree(acceleratorText(keys))) })),
  });

  /** Binds the keys until the returned function is called. */
  function bindForAWhile(keys: string, act: () => void): () => void {
    const acts = boundForAWhile.get(keys) ?? new Set();
    boundForAWhile.set(keys, acts.add(act));
    inTurn(() => hotKeys.bind(keys));
    const giveBack = async () => {
      if (!acts.has(act)) return;
      if (acts.size === 1 && ![...bound.values()].includes(keys)) await hotKeys.release(keys);
      acts.delete(act); // only after the release: a press that came before still counts
    };
    return () => void inTurn(giveBack);
  }

  return {
    bindForAWhile,
    /** Until the window closes, these keys send "CloseRemote" to its page. */
    endRemoteFrom(window: ShellWindow): void {
      window.once(
        "closed",
        bindForAWhile(END_REMOTE, () => window.send("CloseRemote")),
      );
    },
  };
}
