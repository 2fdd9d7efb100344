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

/** Nobody says when a window has gone with its dialog. */
const LOOKS_EVERY_MS = 1000;

/** Has another window's page ask the person. Nothing when that window closes without an answer. */
export async function askInWindow<Asked extends Name>(
  id: WindowId,
  name: Asked,
  options: AskedDialogs[Asked]["options"],
): Promise<Answer<Asked> | undefined> {
  const request = crypto.randomUUID();
  const answer = hearAnswer(name, request, async () => id);
  tell(id, name, await ipcGetCurrentWinId(), options, request);
  return answer;
}

/** The same for a window that is opened for this question alone. */
export function hearAnswer<Asked extends Name>(
  name: Asked,
  request: string,
  open: () => Promise<WindowId | undefined>,
): Promise<Answer<Asked> | undefined> {
  return new Promise((resolve) => {
    let isSettled = false;
    const settle = (answer?: Answer<Asked>) => {
      isSettled = true;
      ipcRemoveListener(answerNames[name], hear);
      resolve(answer);
    };
    const hear: PageListener = (answer: Answer<Asked>, answered?: string) => {
      if (answered === request) settle(answer); // else it is somebody else's
    };
    ipcOn(answerNames[name], hear);
    const look = async (id: WindowId | undefined) => {
      if (isSettled) return;
      if (!id || (await ipcInvokeWindowIsDestroyed(id))) return settle();
      setTimeout(look, LOOKS_EVERY_MS, id);
    };
    open().then(look);
  });
}

/** Shows what other windows ask for in this one. */
export function answerWindows<Asked extends Name>(
  name: Asked,
  show: (options: AskedDialogs[Asked]["options"]) => Promise<Answer<Asked>>,
): void {
  const hear: PageListener = async (asker: WindowId, options: AskedDialogs[Asked]["options"], request?: string) =>
    tell(asker, answerNames[name], await show(options), request);
  ipcOn(name, hear);
}

/** Name and arguments come from one table. */
const tell = ipcSendMsgByWinId as (id: WindowId, name: string, ...args: unknown[]) => Promise<void>;
