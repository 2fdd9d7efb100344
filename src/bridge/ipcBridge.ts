import { COMMAND_CHANNEL, type CommandReply, PUSH_CHANNEL } from "./broadcast.ts";
import type { AnyPush, ArgsOf, Command, ResultOf } from "./native.ts";
import { ipcBroadcast, ipcOn, ipcOnce, ipcRemoveListener, ipcSend } from "./pageHelpers.ts";

export type PushListener = (push: AnyPush) => void;

type ResultListener<Name extends Command> = (result: ResultOf<Name>) => void;
/** A command that takes nothing can be sent by its name alone. */
type RequestArgs<Name extends Command> =
  undefined extends ArgsOf<Name>
    ? [args?: ArgsOf<Name>, callback?: ResultListener<Name>]
    : [args: ArgsOf<Name>, callback?: ResultListener<Name>];

// One page, one count and one registry, however many bridges its modules make.
let requestCount = 0;
const deliveries = new Map<PushListener, PushListener>();
const takenKeys = new Set<string>();

/** The page's way to the engine. */
export class ipcBridge {
  /** Fails only when the arguments cannot leave the page: whatever goes wrong behind it has a `code`. */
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

  /** While a key is taken, further listeners that name it are ignored. */
  onPush(listener: PushListener, key?: string): void {
    if (deliveries.has(listener) || (key && takenKeys.has(key))) return;
    // A listener removed while a push is on its way must not get it any more.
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

  /** Tells this page alone, without a way through the host: for what is made here and too heavy to travel. */
  deliver(push: AnyPush): void {
    for (const delivery of [...deliveries.values()]) delivery(push);
  }

  /** Tells every window that shows, this one included, and the main window. */
  broadcast(push: AnyPush): void {
    ipcBroadcast(push);
  }
}

/** The state is the page's, so one bridge serves all its modules. */
export const { request, onPush, removePushListener, deliver, broadcast } = new ipcBridge();
