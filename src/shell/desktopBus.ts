import type { Message, MessageBus, MessageLike } from "dbus-next";

/** A road between the programs of the desktop, or of the whole system. */
export interface DesktopBus {
  /** What the called program answers. */
  call(message: MessageLike): Promise<unknown[]>;
  /** Until the function that it gives is called. */
  listen(rule: SignalRule, heard: (signal: Message) => void): Promise<() => void>;
}

interface SignalRule {
  member: string;
  interface?: string;
  /** The program's well-known name. */
  sender?: string;
}

type BusKind = "session" | "system";

const addressOf: Record<BusKind, () => string | undefined> = {
  session: () => {
    const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
    return DBUS_SESSION_BUS_ADDRESS || (XDG_RUNTIME_DIR && `unix:path=${XDG_RUNTIME_DIR}/bus`);
  },
  system: () => process.env.DBUS_SYSTEM_BUS_ADDRESS || "unix:path=/run/dbus/system_bus_socket",
};

const BUS_ITSELF = {
  destination: "org.freedesktop.DBus",
  path: "/org/freedesktop/DBus",
  interface: "org.freedesktop.DBus",
};

const open = new Map<BusKind, Promise<DesktopBus | undefined>>();

/** Nothing where there is no such bus: desktops without one are normal. */
export function openBus(kind: BusKind): Promise<DesktopBus | undefined> {
  const known = open.get(kind) ?? connect(kind).catch(() => undefined);
  open.set(kind, known);
  return known;
}

async function connect(kind: BusKind): Promise<DesktopBus | undefined> {
  const socket = socketOf(addressOf[kind]() ?? "");
  if (!socket) return undefined;
  // Loaded when it is first needed: the start does without it.
  const { Message, sessionBus } = await import("dbus-next");
  const bus = sessionBus({ busAddress: `unix:socket=${socket}` });
  await new Promise<void>((resolve, reject) => {
    bus.on("connect", resolve);
    bus.on("error", (error) => {
      open.delete(kind);
      reject(error);
    });
  });
  const call = async (message: MessageLike) => (await bus.call(new Message(message)))?.body ?? [];
  return { call, listen: (rule, heard) => listen(bus, call, rule, heard) };
}

/** "unix:path=/run/bus,guid=…;tcp:…": the library opens a plain socket only when it is told to. */
function socketOf(address: string): string | undefined {
  const [, kind, path = ""] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]*)/.exec(address) ?? [];
  return kind && (kind === "abstract" ? "\0" : "") + decodeURIComponent(path);
}

async function listen(
  bus: MessageBus,
  call: DesktopBus["call"],
  rule: SignalRule,
  heard: (signal: Message) => void,
): Promise<() => void> {
  const { sender, ...fields } = rule;
  const hear = (message: Message) => {
    const isMeant = Object.entries(fields).every(([field, value]) => Reflect.get(message, field) === value);
    if (isMeant) heard(message);
  };
  bus.on("message", hear);
  const text = Object.entries({ type: "signal", ...rule }).map(([field, value]) => `${field}='${value}'`);
  const match = (member: "AddMatch" | "RemoveMatch") =>
    call({ ...BUS_ITSELF, member, signature: "s", body: [text.join()] });
  await match("AddMatch");
  return () => {
    bus.off("message", hear);
    match("RemoveMatch").catch(() => {}); // the bus has gone
  };
}
