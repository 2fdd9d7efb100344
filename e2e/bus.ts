/** A separate D-Bus daemon with programs that a test provides. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { Message, type MessageBus, sessionBus } from "dbus-next";

export interface TestBus {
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

export async function startBus(): Promise<TestBus> {
  const daemon = spawn("dbus-daemon", [`--config-file=${CONFIG}`, "--nofork", "--print-address"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const address = String(await once(daemon.stdout, "data").then(([line]) => line)).trim();
  const bus: MessageBus = sessionBus({ busAddress: address });
  await once(bus, "connect");
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: address, DBUS_SYSTEM_BUS_ADDRESS: address },
    async serve(name, methods) {
      bus.addMethodHandler((call: Message) => {
        const method = methods[`${call.interface}.${call.member}`];
        if (!method) return false;
        const answer = method(...(call.body as never[]));
        if (answer) bus.send(Message.newMethodReturn(call, answer[0], answer.slice(1)));
        return true;
      });
      await bus.requestName(name, 0);
    },
    signal(path, member, signature, ...values) {
      const at = member.lastIndexOf(".");
      bus.send(Message.newSignal(path, member.slice(0, at), member.slice(at + 1), signature, values));
    },
    async stop() {
      bus.disconnect();
      daemon.kill();
      await once(daemon, "exit");
    },
  };
}
