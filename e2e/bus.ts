/** A separate D-Bus daemon with programs that a test provides. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { createClient, type Message, type MessageBus, messageType } from "dbus-native";

export interface TestBus {
  address: string;
  /** The environment in which a client uses this bus as both session and system bus. */
  env: NodeJS.ProcessEnv;
  /**
   * Registers a program. It answers calls of its methods, named as "Interface.Method", with a signature and values. A
   * method without them never answers.
   */
  serve(
    name: string,
    methods: Record<string, (...values: never[]) => [signature: string, ...values: unknown[]] | undefined>,
  ): Promise<void>;
  signal(path: string, member: string, signature: string, ...values: unknown[]): void;
  stop(): Promise<void>;
}

const CONFIG = join(import.meta.dirname, "bus.conf");

export const connectTo = (address: string): MessageBus => createClient({ busAddress: address, variants: "wrap" });

/**
 * Has a program answer calls at all its paths, where the library only serves paths that it knows. `answer` returns
 * false for a call that is not its own.
 */
export function answerCalls({ connection }: MessageBus, answer: (call: Message) => boolean): void {
  const [handle] = connection.listeners("message") as [(message: Message) => void];
  connection.off("message", handle);
  connection.on("message", (message) => {
    if (message.type !== messageType.methodCall || !answer(message)) handle(message);
  });
}

export async function startBus(): Promise<TestBus> {
  const daemon = spawn("dbus-daemon", [`--config-file=${CONFIG}`, "--nofork", "--print-address"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const address = String(await once(daemon.stdout, "data").then(([line]) => line)).trim();
  const bus = connectTo(address);
  return {
    address,
    env: { DBUS_SESSION_BUS_ADDRESS: address, DBUS_SYSTEM_BUS_ADDRESS: address },
    async serve(name, methods) {
      answerCalls(bus, (call) => {
        const method = methods[`${call.interface}.${call.member}`];
        if (!method) return false;
        const answer = method(...((call.body ?? []) as never[]));
        if (answer) bus.sendReply(call, answer[0], answer.slice(1));
        return true;
      });
      await bus.requestName(name, 0);
    },
    signal(path, member, signature, ...values) {
      const at = member.lastIndexOf(".");
      bus.sendSignal(path, member.slice(0, at), member.slice(at + 1), signature, values);
    },
    async stop() {
      await bus.close();
      daemon.kill();
      await once(daemon, "exit");
    },
  };
}
