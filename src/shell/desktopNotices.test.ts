/*
 * Drives createNotices against a mocked bus that numbers each notice 7, and plays desktop signals
 * into the listeners registered there. The recorded numbers show whether an old one was kept or
 * forgotten.
 */
import { expect, test, vi } from "vitest";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import { createNotices } from "./desktopNotices.ts";

vi.mock("./desktopBus.ts");

const ID = 7;

/** A desktop that gives every notice the same number. Records which notices were replaced and which were clicked. */
function standingNotices() {
  const signals = new Map<string, (signal: { body: unknown[] }) => void>();
  const replaced: unknown[] = [];
  vi.mocked(openBus).mockResolvedValue({
    async call({ member, body }) {
      if (member === "GetCapabilities") return [["actions"]];
      // The second value in a Notify body is the number to replace, 0 for a new notice.
      replaced.push(body?.[1]);
      return [ID];
    },
    async listen({ member }, heard) {
      signals.set(member, heard as never);
      return () => {};
    },
  } as Partial<DesktopBus> as DesktopBus);
  const clicked: string[] = [];
  const notices = createNotices<string>({ name: "Kelvo", icon: "", open: "Open" }, (key) => clicked.push(key));
  return {
    replaced,
    clicked,
    signal: (member: string, ...body: unknown[]) => signals.get(member)!({ body }),
    async show(text: string) {
      const count = replaced.length;
      notices.show("chat", { title: "陈", text });
      await vi.waitFor(() => expect(replaced).toHaveLength(count + 1));
      // The call is recorded before its answer arrives, so the notices need a turn to store the 7.
      // A signal sent earlier would find no notice with that number.
      await new Promise(setImmediate);
    },
  };
}

test("after a restart of the desktop's notification service, old numbers are not used any more", async () => {
  const { replaced, clicked, signal, show } = standingNotices();
  await show("one");
  await show("two");
  // Sets the stored 7 back to 0, so the click on 7 that follows matches no key.
  signal("NameOwnerChanged", "org.freedesktop.Notifications", ":1.1", ":1.2");
  signal("ActionInvoked", ID, "default");
  await show("three");
  expect([replaced, clicked]).toEqual([[0, ID, 0], []]);
});

test("a click that the desktop reports several times counts once", async () => {
  const { replaced, clicked, signal, show } = standingNotices();
  await show("one");
  await show("two");
  // The first click releases the number, so the second click and the closing find nothing, and
  // "three" replaces 0.
  signal("ActionInvoked", ID, "default");
  signal("ActionInvoked", ID, "default");
  signal("NotificationClosed", ID, 2);
  await show("three");
  expect([replaced, clicked]).toEqual([[0, ID, 0], ["chat"]]);
});
