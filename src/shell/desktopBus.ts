import type { EventEmitter } from "node:events";
import type { interface as dbusInterface, Message, MessageBus, MessageLike } from "dbus-next";

/** A D-Bus connection: to the programs of the person's session, or to the services of the whole system. */
export interface DesktopBus {
  /** Calls a method of another program and returns its answer. */
  call(message: MessageLike): Promise<unknown[]>;
  /** Calls `heard` for matching signals until the returned function is called. */
  listen(rule: SignalRule, heard: (signal: Message) => void): Promise<() => void>;
  /** Registers a name under which other programs find this one. */
  takeName(name: string): Promise<unknown>;
  offer(path: string, interfaceName: string, offer: Offer): void;
  signal(path: string, interfaceName: string, member: string, signature?: string, body?: unknown[]): void;
  /** Resolves when the connection has ended. All objects offered on it are gone then. */
  ended: Promise<void>;
}

interface SignalRule {
  member: string;
  interface?: string;
  path?: string;
  /** The program that sends the signal, by its well-known name. */
  sender?: string;
  /** The first argument that the signal must have. */
  arg0?: string;
}

/** An object with properties and methods that other programs can use. */
export interface Offer {
  properties: Record<string, [signature: string, read: () => unknown]>;
  methods: Record<string, [takes: string, gives: string, run: (...args: never[]) => unknown]>;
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
const lost = new Set<BusKind>();

/** Whether the person has left the desktop's session: its bus existed and is gone. */
export async function isSessionOver(): Promise<boolean> {
  const bus = await open.get("session");
  if (!bus) return lost.has("session");
  // The connection may just have ended without anybody noticing yet.
  const answered = bus.call({ ...BUS_ITSELF, member: "GetId" }).then(
    () => false,
    () => true,
  );
  return Promise.race([answered, bus.ended.then(() => true)]);
}

/** Connects to a bus. The result is `undefined` where there is none, which is normal on some desktops. */
export function openBus(kind: BusKind): Promise<DesktopBus | undefined> {
  const known = open.get(kind) ?? connect(kind).catch(() => undefined);
  open.set(kind, known);
  return known;
}

async function connect(kind: BusKind): Promise<DesktopBus | undefined> {
  const path = socketOf(addressOf[kind]() ?? "");
  if (!path) return undefined;
  // Loaded when it is first needed, to keep the start quick.
  const dbus = await import("dbus-next");
  const { Message } = dbus;
  const bus = dbus.sessionBus({ busAddress: `unix:socket=${path}` });
  await new Promise<void>((resolve, reject) => {
    bus.on("connect", resolve);
    bus.on("error", (error) => {
      open.delete(kind);
      reject(error);
    });
  });
  // The library reports the end of the connection only when something is sent, so the socket itself is watched.
  const socket: EventEmitter = Reflect.get(bus, "_connection").stream;
  const ended = new Promise<void>((resolve) => socket.once("close", resolve));
  lost.delete(kind);
  ended.then(() => {
    open.delete(kind);
    lost.add(kind);
  });
  const call = async (message: MessageLike) => (await bus.call(new Message(message)))?.body ?? [];
  return {
    call,
    listen: (rule, heard) => listen(bus, call, rule, heard),
    takeName: (name) => bus.requestName(name, 0),
    offer: (path, name, offer) => bus.export(path, offered(dbus.interface.Interface, name, offer)),
    signal: (...signal) => bus.send(Message.newSignal(...signal)),
    ended,
  };
}

/** Builds the class from which the library reads properties and methods. */
function offered(Base: typeof dbusInterface.Interface, name: string, { properties, methods }: Offer) {
  class Offered extends Base {}
  for (const [property, [, get]] of Object.entries(properties)) {
    Object.defineProperty(Offered.prototype, property, { get });
  }
  for (const [method, [, gives, run]] of Object.entries(methods)) {
    const value = (...args: never[]) => {
      const answer = run(...args);
      return gives ? answer : undefined;
    };
    Object.defineProperty(Offered.prototype, method, { value });
  }
  Offered.configureMembers({
    properties: mapValues(properties, ([signature]) => ({ signature, access: "read" })),
    methods: mapValues(methods, ([inSignature, outSignature]) => ({ inSignature, outSignature })),
  });
  return new Offered(name);
}

function mapValues<From, To>(record: Record<string, From>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]));
}

/**
 * The socket's path in an address such as "unix:path=/run/bus,guid=…;tcp:…". The library uses a plain socket only if it
 * gets the path itself.
 */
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
  const { sender, arg0, ...fields } = rule;
  const hear = (message: Message) => {
    const isMeant =
      Object.entries(fields).every(([field, value]) => Reflect.get(message, field) === value) &&
      (arg0 === undefined || message.body[0] === arg0);
    // An answer may arrive together with the signal, such as the number of a notice, and has to be handled first.
    if (isMeant) setImmediate(heard, message);
  };
  bus.on("message", hear);
  const text = Object.entries({ type: "signal", ...rule }).map(([field, value]) => `${field}='${value}'`);
  const match = (member: "AddMatch" | "RemoveMatch") =>
    call({ ...BUS_ITSELF, member, signature: "s", body: [text.join()] });
  await match("AddMatch");
  return () => {
    bus.off("message", hear);
    match("RemoveMatch").catch(() => {}); // fails when the bus has gone
  };
}
