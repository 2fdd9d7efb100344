/*
 * Runs a service on a bus of its own and checks that a caller sees a method's answer before a
 * signal sent right after it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { startBus } from "../../e2e/bus.ts";
import { openBus } from "./desktopBus.ts";

test("a signal that arrives together with an answer is reported after it", async () => {
  const desktop = await startBus();
  onTestFinished(desktop.stop);
  const service = "org.example.Service";
  await desktop.serve(service, {
    [`${service}.Begin`]: () => {
      queueMicrotask(() => {
        desktop.signal("/", `${service}.Done`, "u", 7);
        // blocks this thread, so that both messages are waiting when it goes on
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
      });
      return ["u", 7];
    },
  });

  // Has to precede `openBus`, which reads the address when it connects.
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", desktop.env.DBUS_SESSION_BUS_ADDRESS);
  const bus = (await openBus("session"))!;
  const order: unknown[] = [];
  await bus.listen({ interface: service, member: "Done" }, () => order.push("signal"));
  // The id is recorded some promise steps after the answer, and the signal must not overtake them.
  const begin = async () => bus.call({ destination: service, path: "/", interface: service, member: "Begin" });
  begin()
    .then(([id]) => id)
    .then((id) => order.push(id));
  await expect.poll(() => order).toEqual([7, "signal"]);
});
