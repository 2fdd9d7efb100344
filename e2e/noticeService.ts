/** What shows notices on a desktop. It keeps them, and a test clicks. */
import type { TestBus } from "./bus.ts";

export interface NoticeService {
  /** Title and text of those that stand, the oldest first. */
  standing(): [title: string, text: string][];
  /** How often one was shown or changed. */
  count(): number;
  /** On the notice itself, as a person does. It goes then. */
  click(title: string): void;
}

const PATH = "/org/freedesktop/Notifications";
const NAME = "org.freedesktop.Notifications";

export async function startNoticeService(bus: TestBus): Promise<NoticeService> {
  const notices = new Map<number, [title: string, text: string]>();
  let [last, count] = [0, 0];
  const close = (id: number): [""] => {
    notices.delete(id);
    bus.signal(PATH, `${NAME}.NotificationClosed`, "uu", id, 3);
    return [""];
  };
  await bus.serve(NAME, {
    [`${NAME}.GetCapabilities`]: () => ["as", ["actions", "body", "body-markup"]],
    [`${NAME}.Notify`]: (_sender: string, replaced: number, _icon: string, ...notice: [string, string]) => {
      const id = replaced || ++last;
      notices.set(id, [notice[0], notice[1]]);
      count += 1;
      return ["u", id];
    },
    [`${NAME}.CloseNotification`]: close,
  });
  return {
    standing: () => [...notices.values()],
    count: () => count,
    click(title) {
      const [id] = [...notices].find(([, notice]) => notice[0] === title) ?? [];
      if (!id) throw new Error(`No notice is titled "${title}"`);
      bus.signal(PATH, `${NAME}.ActionInvoked`, "us", id, "default");
      close(id);
    },
  };
}
