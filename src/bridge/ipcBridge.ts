import { COMMAND_CHANNEL, type CommandReply, PUSH_CHANNEL } from "./broadcast.ts";
import type { AnyPush, ArgsOf, Command, ResultOf } from "./native.ts";
import { ipcBroadcast, ipcOn, ipcOnce, ipcRemoveListener, ipcSend } from "./pageHelpers.ts";

export type PushListener = (push: AnyPush) => void;

type ResultListener<Name extends Command> = (result: ResultOf<Name>) => void;
/** The arguments can be left out for a command that takes none. */
type RequestArgs<Name extends Command> =
  undefined extends ArgsOf<Name>
    ? [args?: ArgsOf<Name>, callback?: ResultListener<Name>]
    : [args: ArgsOf<Name>, callback?: ResultListener<Name>];

// Shared by all bridges of a page.
let requestCount = 0;
const deliveries = new Map<PushListener, PushListener>();
const takenKeys = new Set<string>();

/** Sends commands to the engine and receives its pushes. */
export class ipcBridge {
  /** Rejects only when the arguments cannot be sent. All other failures are a `code` in the answer. */
  request = <Name extends Command>(command: Name, ...[args, callback]: RequestArgs<Name>): Promise<ResultOf<Name>> =>
    new Promise((resolve) => {
      const number = requestCount++;
      const reply: CommandReply = `ipc-channel-main-2-renderer_${Date.now()}_${number}`;
      ipcOnce(reply, (answer) => {
        const result = answer as ResultOf<Name>; // the engine's end is checked against the same table
        resolve(result);
        callback?.(result);
      });
      ipcSend(COMMAND_CHANNEL, reply, command, args, number);
    });

  /** With a `key`, only the first listener is added; others with the same key are ignored. */
  onPush(listener: PushListener, key?: string): void {
    if (deliveries.has(listener) || (key && takenKeys.has(key))) return;
    // A listener that is removed while a push is being delivered must not get it any more.
    const delivery: PushListener = (push) => {
      if (deliveries.has(listener)) listener(push);
    };
    deliveries.set(listener, delivery);
    if (key) takenKeys.add(key);
    ipcOn(PUSH_CHANNEL, delivery);
  }

  removePushListener(listener: PushListener, key?: string): void {
    const delivery = deliveries.get(listener);
    if (delivery) ipcRemoveListener(PUSH_CHANNEL, delivery);
    deliveries.delete(listener);
    if (key) takenKeys.delete(key);
  }

  /** Delivers a push in this page only, without the host. For data that is made here and too large to send. */
  deliver(push: AnyPush): void {
    for (const delivery of [...deliveries.values()]) delivery(push);
  }

  /** Sends a push to all visible windows and the main window, this one included. */
  broadcast(push: AnyPush): void {
    ipcBroadcast(push);
  }
}

/** One bridge for all modules of the page. */
export const { request, onPush, removePushListener, deliver, broadcast } = new ipcBridge();
