import { FROM_HOST, fromText, SYNCHRONOUS_PATH, TO_HOST, toText } from "../common/wire.ts";
import type { HostChannel, PageListener } from "./channel.ts";
import { nextTask, unpackingInOrder } from "./unpacking.ts";

interface ToHost {
  [TO_HOST]: (text: string) => void;
}

type Answer = { value?: unknown } | { failure: string };
type News = { name: string; args: unknown[] };
type FromHost = News | ({ answer: number } & Answer);

interface PageChannel extends HostChannel {
  /**
   * To be called once the page is mounted, so that its listeners are there. What the host says by itself is kept until
   * then. Answers are not, because the page may need them to be mounted.
   */
  hearNews(): Promise<void>;
}

/** Opens the page's side of the channel that the shell has put into the page. */
export function openPageChannel(): PageChannel {
  const toHost = (globalThis as unknown as ToHost)[TO_HOST];
  const listeners = new Map<string, { listener: PageListener; once: boolean }[]>();
  const waiting = new Map<number, (answer: Answer) => void>();
  let lastRequest = 0;
  let early: News[] | undefined = [];

  const tell = ({ name, args }: News) => {
    for (const { listener, once } of listeners.get(name) ?? []) {
      if (once) channel.off(name, listener);
      call(listener, args);
    }
  };
  /**
   * Some answers come as messages of their own, which are listened for once. What was typed for a page before it had the
   * keys has to be there before the next key.
   */
  const cannotWait = ({ name }: News) => name === "typedAhead" || listeners.get(name)?.some(({ once }) => once);
  const hear = (text: string) => {
    const message = fromText(text) as FromHost;
    if ("answer" in message) {
      waiting.get(message.answer)?.(message);
      waiting.delete(message.answer);
    } else if (early && !cannotWait(message)) early.push(message);
    else tell(message);
  };
  Object.defineProperty(globalThis, FROM_HOST, { value: unpackingInOrder(hear) });

  const add = (name: string, listener: PageListener, once: boolean) =>
    listeners.set(name, [...(listeners.get(name) ?? []), { listener, once }]);

  const channel: PageChannel = {
    send: (name, ...args) => toHost(toText({ name, args })),
    invoke: (name, ...args) =>
      new Promise((resolve, reject) => {
        const request = ++lastRequest;
        toHost(toText({ request, name, args }));
        waiting.set(request, (answer) => settle(answer, resolve, reject));
      }),
    invokeSync: (name, ...args) => {
      const request = new XMLHttpRequest();
      request.open("POST", SYNCHRONOUS_PATH, false);
      request.send(toText({ name, args }));
      const answer = fromText(request.responseText) as Answer;
      if ("failure" in answer) throw new Error(answer.failure);
      return answer.value;
    },
    on: (name, listener) => add(name, listener, false),
    once: (name, listener) => add(name, listener, true),
    off: (name, listener) => {
      const left = listener ? (listeners.get(name) ?? []).filter((known) => known.listener !== listener) : [];
      if (left.length > 0) listeners.set(name, left);
      else listeners.delete(name);
    },
    hearNews: async () => {
      for (let message = early?.shift(); message; message = early?.shift()) {
        tell(message);
        await nextTask(); // as between two messages that come one after the other
      }
      early = undefined;
    },
  };
  toHost(""); // tells the host that the page can now receive messages
  return channel;
}

function settle(answer: Answer, resolve: (value: unknown) => void, reject: (error: Error) => void) {
  if ("failure" in answer) reject(new Error(answer.failure));
  else resolve(answer.value);
}

/** A listener that throws must not keep the others from being called. */
function call(listener: PageListener, args: unknown[]) {
  try {
    listener(...args);
  } catch (error) {
    reportError(error);
  }
}
