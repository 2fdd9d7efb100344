/** The tray of a desktop, and a person who uses it. */
import { Variant } from "dbus-native";
import { answerCalls, connectTo, type TestBus } from "./bus.ts";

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

export async function startTrayHost({ address }: TestBus): Promise<TrayHost> {
  const bus = connectTo(address);
  let item: string | undefined;
  let changes = 0;
  answerCalls(bus, (call) => {
    if (call.member === "RegisterStatusNotifierItem") {
      [item] = call.body as [string];
      bus.sendReply(call, "", []);
    } else if (call.member === "Get") bus.sendReply(call, "v", [new Variant("b", true)]);
    else return false;
    return true;
  });
  let count = 0;
  bus.connection.on("message", ({ interface: from, member, body }) => {
    if (member === "NewIcon") changes++;
    if (from !== LAUNCHER_ENTRY) return;
    const [program, looks] = body as [string, Record<string, Variant>];
    if (program === "application://kelvo.desktop") count = Number(looks.count?.value);
  });
  const call = <T>(path: string, from: string, member: string, signature: string, ...body: unknown[]) =>
    bus.invoke<T>({ destination: item, path, interface: from, member, signature, body });
  for (const heard of [ITEM, LAUNCHER_ENTRY]) await bus.addMatch(`interface='${heard}'`);
  await bus.requestName(WATCHER, 0);

  async function read<T>(property: string): Promise<T> {
    const properties = "org.freedesktop.DBus.Properties";
    return (await call<Variant<T>>("/StatusNotifierItem", properties, "Get", "ss", ITEM, property)).value;
  }

  /** All items of the menu, including those of submenus. */
  async function entries() {
    const all = await call<[number, Layout]>(await read("Menu"), MENU, "GetLayout", "iias", 0, -1, []);
    const [, [, , children]] = all;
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
    stop: () => void bus.close(),
  };
}
