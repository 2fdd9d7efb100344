import type { HostMessages } from "../bridge/hostMessages.ts";
import type { HostRequests } from "../bridge/hostRequests.ts";
import type { RelayedMessages } from "../bridge/relayedMessages.ts";
import type { SignInMessages, TitleBarMessages } from "../bridge/windowEvent.ts";
import type { WindowMessages } from "../bridge/windowMessages.ts";
import type { PageRequests, Sender, ShellWindow } from "../shell/types.ts";

type Answers = {
  [Name in keyof HostRequests]: (
    sender: Sender,
    ...args: HostRequests[Name]["args"]
  ) => HostRequests[Name]["answer"] | Promise<HostRequests[Name]["answer"]>;
};

type Listeners = { [Name in keyof HostMessages]: (sender: Sender, ...args: HostMessages[Name]) => void };

/** Messages that the host passes on unchanged. */
type Relayed = keyof (TitleBarMessages & SignInMessages & RelayedMessages);

type Receivers = (sender: Sender) => ShellWindow | ShellWindow[] | undefined;

// biome-ignore lint/suspicious/noExplicitAny: each name has arguments of its own, checked where it is added
type Handler = (sender: Sender, ...args: any[]) => unknown;

/** Foreign pages inside our windows use the same channel, but may not call the host. */
const isOwn = ({ kind }: Sender) => kind === "own";

export interface RequestTable extends PageRequests {
  /** Adds handlers for requests with an answer, whether the page waits for it asynchronously or synchronously. */
  answer(answers: Partial<Answers>): void;
  listen(listeners: Partial<Listeners>): void;
  /** Forwards these messages to one page or several unchanged. */
  relay<Name extends Relayed>(names: readonly Name[], receivers: Receivers): void;
  /** Keeps messages that have no handler yet until `served` has ended, because handlers may still be added. */
  expectMore(served: Promise<unknown>): void;
  /** Removes a name that was made for a single window or answer. */
  forget(name: string): void;
}

export function createRequestTable(): RequestTable {
  const answers = new Map<string, Handler>();
  const listeners = new Map<string, Handler>();
  let more: Promise<unknown> | undefined;
  return {
    answer: (added) => add(answers, added),
    listen: (added) => add(listeners, added),
    relay<Name extends Relayed>(names: readonly Name[], receivers: Receivers) {
      for (const name of names) {
        add(listeners, {
          [name]: (sender, ...args) => {
            for (const window of [receivers(sender)].flat()) window?.send(name, ...(args as WindowMessages[Name]));
          },
        });
      }
    },
    expectMore(served) {
      more = served.finally(() => {
        more = undefined;
      });
    },
    forget: (name) => {
      answers.delete(name);
      listeners.delete(name);
    },

    message(sender, name, args) {
      if (!isOwn(sender)) return;
      const hear = () => void listeners.get(name)?.(sender, ...args);
      if (more && !listeners.has(name)) more.then(hear);
      else hear();
    },

    async request(sender, name, args) {
      if (!answers.has(name)) await more;
      const handler = answers.get(name);
      if (!handler || !isOwn(sender)) throw new Error(`Nothing answers "${name}"`);
      return handler(sender, ...args);
    },
  };
}

function add(handlers: Map<string, Handler>, added: { [name: string]: Handler | undefined }): void {
  for (const [name, handler] of Object.entries(added)) {
    if (!handler) continue;
    if (handlers.has(name)) throw new Error(`"${name}" has a handler already`);
    handlers.set(name, handler);
  }
}
