/** The desktop's service for notices. It stores them, and tests can click them. */
import type { TestBus } from "./bus.ts";

export interface NoticeService {
  /** Title and text of the visible notices, the oldest first. */
  standing(): [title: string, text: string][];
  /** The number of notices that were shown or changed. */
  count(): number;
  /** Clicks the only button of a notice, as on desktops that ignore clicks on the notice itself. The notice closes. */
  click(title: string): void;
}

const PATH = "/org/freedesktop/Notifications";
const NAME = "org.freedesktop.Notifications";

export async function startNoticeService(bus: TestBus): Promise<NoticeService> {
  const notices = new Map<number, { shown: [title: string, text: string]; actions: string[] }>();
  let [last, count] = [0, 0];
  const close = (id: number): [""] => {
    notices.delete(id);
    bus.signal(PATH, `${NAME}.NotificationClosed`, "uu", id, 3);
    return [""];
  };
  await bus.serve(NAME, {
    [`${NAME}.GetCapabilities`]: () => ["as", ["actions", "body", "body-markup"]],
    [`${NAME}.Notify`]: (_sender: string, replaced: number, _icon: string, ...notice: [string, string, string[]]) => {
      const [title, text, actions] = notice;
      const id = replaced || ++last;
      notices.set(id, { shown: [title, text], actions });
      count += 1;
      return ["u", id];
    },
    [`${NAME}.CloseNotification`]: close,
  });
  return {
    standing: () => [...notices.values()].map(({ shown }) => shown),
    count: () => count,
    click(title) {
      const [id, notice] = [...notices].find(([, { shown }]) => shown[0] === title) ?? [];
      if (!id || !notice) throw new Error(`No notice is titled "${title}"`);
      const [action, label] = notice.actions;
      if (!label) throw new Error("It has no button");
      bus.signal(PATH, `${NAME}.ActionInvoked`, "us", id, action);
      close(id);
    },
  };
}
