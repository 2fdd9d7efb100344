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

/** They carry the same at both ends. */
type Relayed = keyof (TitleBarMessages & SignInMessages & RelayedMessages);

// biome-ignore lint/suspicious/noExplicitAny: each name has arguments of its own, checked where it is added
type Handler = (sender: Sender, ...args: any[]) => unknown;

/** What stands in our pages shares their road, but is not heard. */
const isOwn = ({ kind }: Sender) => kind === "own";

export interface RequestTable extends PageRequests {
  /** A page may wait for an answer or stand still for it: both ask the same handler. */
  answer(answers: Partial<Answers>): void;
  listen(listeners: Partial<Listeners>): void;
  /** Hands messages on to a page as they are. */
  relay<Name extends Relayed>(names: readonly Name[], receiver: (sender: Sender) => ShellWindow | undefined): void;
  /** Until then whatever comes for names that have no handler yet waits. */
  expectMore(served: Promise<unknown>): void;
  /** For names that were made up for one window or one answer. */
  forget(name: string): void;
}

export function createRequestTable(): RequestTable {
  const answers = new Map<string, Handler>();
  const listeners = new Map<string, Handler>();
  let more: Promise<unknown> | undefined;
  return {
    answer: (added) => add(answers, added),
    listen: (added) => add(listeners, added),
    relay<Name extends Relayed>(names: readonly Name[], receiver: (sender: Sender) => ShellWindow | undefined) {
      for (const name of names) {
        add(listeners, {
          [name]: (sender, ...args) => receiver(sender)?.send(name, ...(args as WindowMessages[Name])),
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
