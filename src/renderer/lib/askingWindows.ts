import { type AskedDialogs, answerNames } from "../../bridge/askedDialogs.ts";
import type { PageListener } from "../../bridge/channel.ts";
import type { WindowId } from "../../bridge/ids.ts";
import {
  ipcGetCurrentWinId,
  ipcInvokeWindowIsDestroyed,
  ipcOn,
  ipcRemoveListener,
  ipcSendMsgByWinId,
} from "../../bridge/pageHelpers.ts";

type Name = keyof AskedDialogs;
type Answer<Asked extends Name> = AskedDialogs[Asked]["answer"];

/** No event tells that a window was closed together with its dialog, so it is checked. */
const LOOKS_EVERY_MS = 1000;

/** Shows a dialog in another window. Answers nothing when that window closes first. */
export async function askInWindow<Asked extends Name>(
  id: WindowId,
  name: Asked,
  options: AskedDialogs[Asked]["options"],
): Promise<Answer<Asked> | undefined> {
  const request = crypto.randomUUID();
  const { answer, giveUp } = hearAnswer(name, request);
  let isWaiting = true;
  answer.then(() => {
    isWaiting = false;
  });
  const look = async () => {
    if (!isWaiting) return;
    if (await ipcInvokeWindowIsDestroyed(id)) giveUp();
    else setTimeout(look, LOOKS_EVERY_MS);
  };
  tell(id, name, await ipcGetCurrentWinId(), options, request);
  look();
  return answer;
}

/** Opens a window for one question. If it is closed without an answer, the host answers. */
export async function askInOwnWindow<Asked extends Name>(
  name: Asked,
  open: (place: { preWinId: WindowId; request: string }) => Promise<unknown>,
): Promise<Answer<Asked> | undefined> {
  const request = crypto.randomUUID();
  const { answer, giveUp } = hearAnswer(name, request);
  open({ preWinId: await ipcGetCurrentWinId(), request }).catch(giveUp);
  return answer;
}

function hearAnswer<Asked extends Name>(name: Asked, request: string) {
  const { promise, resolve } = Promise.withResolvers<Answer<Asked> | undefined>();
  const hear: PageListener = (answer: Answer<Asked>, answered?: string) => {
    if (answered === request) settle(answer); // otherwise it is the answer to another request
  };
  const settle = (answer?: Answer<Asked>) => {
    ipcRemoveListener(answerNames[name], hear);
    resolve(answer);
  };
  ipcOn(answerNames[name], hear);
  return { answer: promise, giveUp: () => settle() };
}

/** Shows dialogs for other windows in this one. */
export function answerWindows<Asked extends Name>(
  name: Asked,
  show: (options: AskedDialogs[Asked]["options"]) => Promise<Answer<Asked>>,
): void {
  const hear: PageListener = async (asker: WindowId, options: AskedDialogs[Asked]["options"], request?: string) =>
    tell(asker, answerNames[name], await show(options), request);
  ipcOn(name, hear);
}

/** The types of both come from one table. */
const tell = ipcSendMsgByWinId as (id: WindowId, name: string, ...args: unknown[]) => Promise<void>;
