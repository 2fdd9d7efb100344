/** The tray of a desktop, and a person who uses it. */
import { once } from "node:events";
import { Message, type MessageBus, sessionBus, Variant } from "dbus-next";
import type { TestBus } from "./bus.ts";

export interface TrayHost {
  /** Whether there is an icon. */
  hasIcon(): boolean;
  /** A property of the icon, as the client reports it. */
  read<T>(property: string): Promise<T>;
  /** The labels of the icon's menu. Each item is followed by those of its submenu. */
  menu(): Promise<string[]>;
  choose(label: string): Promise<void>;
  /** Clicks the icon with the left button. */
  click(): Promise<void>;
  /** The number at the client's icon in the launcher. */
  count(): number;
  /** How often the icon has reported a new look. */
  changes(): number;
  /** Ends the tray as if its program was killed. */
  stop(): void;
}

const WATCHER = "org.kde.StatusNotifierWatcher";
const ITEM = "org.kde.StatusNotifierItem";
const LAUNCHER_ENTRY = "com.canonical.Unity.LauncherEntry";
const MENU = "com.canonical.dbusmenu";

type Layout = [id: number, properties: Record<string, Variant<string>>, children: Variant<Layout>[]];

export async function startTrayHost({ env }: TestBus): Promise<TrayHost> {
  const bus: MessageBus = sessionBus({ busAddress: env.DBUS_SESSION_BUS_ADDRESS });
  await once(bus, "connect");
  let item: string | undefined;
  let changes = 0;
  bus.addMethodHandler((call: Message) => {
    const answers: Record<string, () => [signature?: string, ...values: unknown[]]> = {
      Get: () => ["v", new Variant("b", true)],
      RegisterStatusNotifierItem: () => {
        item = call.body[0];
        return [];
      },
    };
    const answer = answers[call.member];
    if (!answer) return false;
    const [signature, ...values] = answer();
    bus.send(Message.newMethodReturn(call, signature, values));
    return true;
  });
  let count = 0;
  bus.on("message", ({ interface: from, member, body }) => {
    if (member === "NewIcon") changes++;
    if (from === LAUNCHER_ENTRY && body[0] === "application://kelvo.desktop") count = Number(body[1].count.value);
  });
  const call = async (path: string, interfaceName: string, member: string, signature = "", ...body: unknown[]) => {
    const message = new Message({ destination: item, path, interface: interfaceName, member, signature, body });
    return (await bus.call(message))!.body;
  };
  const dbus = {
    destination: "org.freedesktop.DBus",
    path: "/org/freedesktop/DBus",
    interface: "org.freedesktop.DBus",
  };
  for (const heard of [ITEM, LAUNCHER_ENTRY]) {
    await bus.call(new Message({ ...dbus, member: "AddMatch", signature: "s", body: [`interface='${heard}'`] }));
  }
  await bus.requestName(WATCHER, 0);

  async function read<T>(property: string): Promise<T> {
    const [{ value }] = await call(
      "/StatusNotifierItem",
      "org.freedesktop.DBus.Properties",
      "Get",
      "ss",
      ITEM,
      property,
    );
    return value;
  }

  /** All items of the menu, including those of submenus. */
  async function entries() {
    const [, [, , children]]: [number, Layout] = (await call(
      await read("Menu"),
      MENU,
      "GetLayout",
      "iias",
      0,
      -1,
      [],
    )) as never;
    const flat = ({ value: [id, { label }, inside] }: Variant<Layout>): { id: number; label: string }[] => [
      { id, label: label?.value ?? "-" },
      ...inside.flatMap(flat),
    ];
    return children.flatMap(flat);
  }

  return {
    hasIcon: () => item !== undefined,
    read,
    menu: async () => (await entries()).map(({ label }) => label),
    async choose(label) {
      const { id } = (await entries()).find((entry) => entry.label === label)!;
      await call(await read("Menu"), MENU, "Event", "isvu", id, "clicked", new Variant("i", 0), 0);
    },
    async click() {
      await call("/StatusNotifierItem", ITEM, "Activate", "ii", 0, 0);
    },
    count: () => count,
    changes: () => changes,
    stop: () => bus.disconnect(),
  };
}
