import { expect, test, vi } from "vitest";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import { createNotices } from "./desktopNotices.ts";

vi.mock("./desktopBus.ts");

test("after the desktop's service has begun anew, its numbers are those of other programs' notices", async () => {
  const signals = new Map<string, (signal: { body: unknown[] }) => void>();
  const replaced: unknown[] = [];
  vi.mocked(openBus).mockResolvedValue({
    async call({ member, body }) {
      if (member === "GetCapabilities") return [["actions"]];
      replaced.push(body?.[1]);
      return [7];
    },
    async listen({ member }, heard) {
      signals.set(member, heard as never);
      return () => {};
    },
  } as Partial<DesktopBus> as DesktopBus);
  const clicked = vi.fn();
  const notices = createNotices<string>({ name: "Kelvo", icon: "" }, clicked);
  const click = () => signals.get("ActionInvoked")!({ body: [7, "default"] });
  const show = async (text: string) => {
    const count = replaced.length;
    notices.show("chat", { title: "陈", text });
    await vi.waitFor(() => expect(replaced).toHaveLength(count + 1));
    await new Promise(setImmediate);
  };

  await show("one");
  await show("two");
  click();
  signals.get("NameOwnerChanged")!({ body: ["org.freedesktop.Notifications", ":1.1", ":1.2"] });
  click();
  await show("three");
  expect([replaced, clicked.mock.calls]).toEqual([[0, 7, 0], [["chat"]]]);
});
