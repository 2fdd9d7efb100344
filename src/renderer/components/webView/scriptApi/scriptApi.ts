/*
 * Receives the messages of a web view's frames, decides whether each call may run, and sends the
 * result back to the frame that asked. hear builds the call from the message and the current
 * visit, and serve checks it and runs the entry of the table. Two things mark the passing of
 * pages: the visit, which holds the rights of sites, and the page object, by which a slow handler
 * can tell that its page is gone. Rights and subscriptions can be handed to another window and are
 * put back on creation.
 */
import type { WebFrameMessage, WebPageRights } from "../../../../bridge/webView.ts";
import { warn } from "../../../lib/log.ts";
import { awaitAnswer } from "../../../store/unanswered.ts";
import { createAgents } from "./agents.ts";
import { failed, type ScriptAnswer, type ScriptApi, type ScriptCall, type ScriptHost } from "./api.ts";
import { limitAttention } from "./attention.ts";
import { showEditMenu } from "./editMenu.ts";
import { fieldsOf, textOf } from "./fields.ts";
import { scriptApis } from "./table.ts";
import { startVisit } from "./visit.ts";

const CHANNEL = "workbenchEvent";
const UNKNOWN: ScriptApi = { isFree: false, statusIn: "errMsg" };

/** Runs functions of the client for a page's scripts. Calls of functions that are not in the table fail. */
export function createScriptApi(surroundings: Omit<ScriptHost, "agents">) {
  const moved = surroundings.option.moved?.rights;
  const host: ScriptHost = { ...surroundings, agents: createAgents(moved?.agents) };
  let visit = startVisit(moved?.visit ?? "", scriptApis, moved?.sites);
  // Only its identity counts: leave puts a new object here, and isThere turns false for calls that
  // began before.
  let page = {};
  /** For each kind of event, the latest request of the page to be told of it. */
  const subscriptions = new Map<string, WebFrameMessage>();
  const mayBeNoticed = limitAttention();

  /** Pages of strangers may not do more than in a browser. */
  async function mayAct({ strangersNeed }: ScriptApi, call: ScriptCall): Promise<boolean> {
    const { isInSight, isUsed, origin, uses } = call;
    if (!strangersNeed) return true;
    const isEnough = isInSight && (isUsed || strangersNeed === "sight");
    // A click is spent only if sight and click already suffice. If spendClick refuses, the page
    // can still pass by mayUse below.
    if (isEnough && (strangersNeed !== "newClick" || (await host.view()?.spendClick(uses)))) return true;
    return (await host.view()?.mayUse(origin, "unbidden")) === true;
  }

  async function serve(isListener: boolean, call: ScriptCall, answer: (given: ScriptAnswer) => void): Promise<void> {
    const api = call.mayCall(call.name) ? scriptApis[call.name] : undefined;
    try {
      // The limit on attention comes last, so calls that were refused earlier do not reach it.
      if (!api || !(await mayAct(api, call)) || (api.isNoticed && !mayBeNoticed(call.uses))) answer(failed());
      else if (isListener) api.listen?.(call, host, answer);
      else {
        const given = await api.run?.(call, host);
        if (given) answer(given);
      }
    } catch (error) {
      warn(`[scriptApi] ${call.name}: ${error}`);
      answer(failed());
    }
  }

  const api = {
    /** Removes all rights of the page, so that the next one does not get them. */
    leave(): void {
      page = {};
      subscriptions.clear();
      host.nav.forward = undefined;
      host.nav.copied = undefined;
      host.question.value = undefined;
    },
    /** The rights of the page, for the window that it moves into. */
    rights: (): WebPageRights => ({
      visit: visit.id,
      sites: visit.rights(),
      agents: host.agents.known(),
      subscriptions: [...subscriptions.values()],
      isMarkWanted: host.isMarkWanted.value,
    }),
    hear(message: WebFrameMessage): void {
      const { channel, args, frame, origin, isPage, visit: id, uses, isUsed, isInSight } = message;
      if (channel !== CHANNEL) return;
      // The new visit starts without known sites, so earlier grants end here. Calls still running
      // keep the old visit's functions and cannot add rights to this one.
      if (visit.id !== id) visit = startVisit(id, scriptApis);
      const { cmdName, jsApiName, params, invokeSeq, onSeq, menuItems } = fieldsOf(args[0]);
      const name = textOf(jsApiName);
      const from = page;
      const view = host.view();
      // The page may have moved into another window by now.
      const send = (message: object) => (host.view() ?? view)?.send(frame, CHANNEL, message);
      const call = {
        name,
        seq: Number(textOf(invokeSeq ?? onSeq)),
        params: fieldsOf(params),
        frame,
        isPage,
        uses,
        isUsed,
        isInSight,
        isThere: () => page === from,
        ...visit.of(origin, frame),
      };
      switch (cmdName) {
        case "contextmenu":
          showEditMenu(menuItems, (role) => host.view()?.edit(role));
          break;
        case "invoke": {
          const answer = (given: ScriptAnswer) =>
            send({ cmdName: "invokeEnd", invokeSeq, invokeResult: resultOf(name, given) });
          const served = awaitAnswer(() => answer(failed()));
          serve(false, call, answer).finally(served);
          break;
        }
        case "on":
          // Kept for a move to another window, for the page itself only. Names outside the table
          // are left out, so a page cannot fill the map with invented ones.
          if (isPage && Object.hasOwn(scriptApis, name)) subscriptions.set(name, message);
          serve(true, call, (given) => send({ cmdName: "onEnd", onSeq, onResult: resultOf(name, given) }));
      }
    },
  };
  // A kept message can carry the id of an earlier visit. Passed on unchanged, it would make hear
  // start a new visit and lose the moved rights.
  for (const subscription of moved?.subscriptions ?? []) api.hear({ ...subscription, visit: visit.id });
  return api;
}

/**
 * For selectEnterpriseContact, "ok" gives err_msg "selectEnterpriseContact:ok", while "fail" goes
 * into errMsg. Names outside the table use errMsg.
 */
function resultOf(name: string, { status, fields }: ScriptAnswer): object {
  const { statusIn, failureIn = statusIn } = Object.hasOwn(scriptApis, name) ? scriptApis[name]! : UNKNOWN;
  return { [status === "fail" ? failureIn : statusIn]: `${name}:${status}`, ...fields };
}
