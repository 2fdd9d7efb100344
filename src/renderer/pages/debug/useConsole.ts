/*
 * Lets a person type a command with JSON parameters, sends it through the bridge and shows the
 * answer as text. Sent commands go to the front of a history, and entries can be kept as
 * favourites; both lists hold one entry per command name. `load` should finish before the first
 * change, because `store` writes both lists whole and would replace entries that have not been
 * read yet.
 */
import { ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import type { Command } from "../../../bridge/native.ts";
import type { DebugCommandEntry } from "../../../bridge/settings.ts";
import { inTime } from "../../../common/inTime.ts";
import { t } from "../../lib/translator.ts";
import { getItem, setItem } from "../../lib/userSetting.ts";

const NO_PARAMETERS = JSON.stringify({ "": "" });

export const PRESETS = [{ invoke: "profile/syncCorpConfig", params: NO_PARAMETERS, desc: "刷新水印" }];

/** Sends typed commands to the engine, and remembers them. */
export function useConsole() {
  const command = ref("");
  const params = ref(NO_PARAMETERS);
  const answer = ref("");
  const isBusy = ref(false);
  const history = ref<DebugCommandEntry[]>([]);
  const favourites = ref<DebugCommandEntry[]>([]);

  async function load(): Promise<void> {
    history.value = (await getItem("interface_debug_history_List", true)) ?? [];
    favourites.value = (await getItem("interface_debug_favorite_List", true)) ?? [];
  }

  async function send(): Promise<void> {
    if (!command.value || !params.value || isBusy.value) return;
    const args = parsed(params.value);
    // `JSON.parse` never gives `undefined`, so this means a syntax error; `null` and `false` are
    // valid parameters and are sent.
    if (args === undefined) {
      answer.value = t("参数不是有效的JSON");
      return;
    }
    // Made before waiting, so that typing during the request does not change what is remembered.
    const entry = { invoke: command.value, params: withoutPasswords(args, params.value) };
    isBusy.value = true;
    const result = await inTime(request(command.value as Command, args as never));
    isBusy.value = false;
    answer.value = result ? JSON.stringify(result, null, 2) : t("网络不可用，请稍后再试");
    // Sending B with the history A, B, C gives B, A, C, with B's new parameters.
    history.value = [entry, ...without(history.value, entry)];
    store();
  }

  function show(entry: DebugCommandEntry): void {
    command.value = entry.invoke;
    // Removed passwords come back as empty strings and have to be typed again before sending.
    params.value = entry.params;
  }

  const isFavourite = ({ invoke }: DebugCommandEntry) => favourites.value.some((entry) => entry.invoke === invoke);

  function keep(entry: DebugCommandEntry): void {
    favourites.value = [entry, ...without(favourites.value, entry)];
    store();
  }

  // Takes the ref itself, not its array, so that the assignment reaches `history` or `favourites`.
  function remove(list: typeof history, entry: DebugCommandEntry): void {
    list.value = without(list.value, entry);
    store();
  }

  function store(): void {
    setItem("interface_debug_history_List", history.value);
    setItem("interface_debug_favorite_List", favourites.value, true);
  }

  return {
    command,
    params,
    answer,
    isBusy,
    history,
    favourites,
    load,
    send,
    show,
    isFavourite,
    keep,
    removeFromHistory: (entry: DebugCommandEntry) => remove(history, entry),
    removeFavourite: (entry: DebugCommandEntry) => remove(favourites, entry),
  };
}

/**
 * Compares only the command; entries with other parameters count as the same.
 */
const without = (list: DebugCommandEntry[], { invoke }: DebugCommandEntry) =>
  list.filter((entry) => entry.invoke !== invoke);

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The settings are stored unencrypted, so passwords are removed. */
export function withoutPasswords(args: unknown, typed: string): string {
  let hasAny = false;
  // The replacer sees a key before its value is entered, so an object under a password key is
  // replaced whole. The key may contain the word anywhere and in any case, as `userNewPassword`
  // does.
  const text = JSON.stringify(args, (key, value) => {
    if (!/password/i.test(key)) return value;
    hasAny = true;
    return "";
  });
  // Serialising again would lose the person's formatting, so that text is used only when something
  // was replaced.
  return hasAny ? text : typed;
}
