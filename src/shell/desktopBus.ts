import { once } from "node:events";
import type { InterfaceDescriptor, Message, MessageBus } from "dbus-native";

/** A D-Bus connection: to the programs of the person's session, or to the services of the whole system. */
export interface DesktopBus {
  /** Calls a method of another program and returns its answer. */
  call(call: Call): Promise<unknown[]>;
  /** Calls `heard` for matching signals until the returned function is called. */
  listen(rule: SignalRule, heard: (signal: Signal) => void): Promise<() => void>;
  /** Registers a name under which other programs find this one. */
  takeName(name: string): Promise<unknown>;
  offer(path: string, interfaceName: string, offer: Offer): void;
  signal(path: string, interfaceName: string, member: string, signature?: string, body?: unknown[]): void;
  /** Resolves when the connection has ended. All objects offered on it are gone then. */
  ended: Promise<void>;
}

export interface Call {
  /** The program that is called, by its name. */
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature?: string;
  body?: unknown[];
}

export interface Signal {
  path: string;
  interface: string;
  member: string;
  body: unknown[];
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
  const { createClient } = await import("dbus-native");
  const bus = createClient({ socket: path, variants: "wrap" });
  const { connection } = bus;
  const ended = new Promise<void>((resolve) => connection.once("close", () => resolve()));
  ended.then(() => open.delete(kind));
  // Any program of the session can cause errors, and the client would end with one that nobody expects.
  connection.on("error", () => connection.end());
  connection.on("handlerError", () => {});
  await Promise.race([once(connection, "connect"), ended.then(() => Promise.reject(new Error("The bus has refused")))]);
  lost.delete(kind);
  ended.then(() => lost.add(kind));
  return {
    call: (call) => answerTo(bus, call),
    listen: (rule, heard) => listen(bus, rule, heard),
    takeName: (name) => bus.ownName(name),
    offer: (path, name, offer) => bus.exportInterface(offered(offer), path, described(name, offer)),
    signal: (...signal) => bus.sendSignal(...signal),
    ended,
  };
}

function answerTo(bus: MessageBus, call: Call): Promise<unknown[]> {
  return new Promise((resolve, reject) => {
    bus.invoke({ ...call }, (error, ...values) => (error ? reject(error) : resolve(values)));
  });
}

/** The object from which the library reads properties and calls methods. */
function offered({ properties, methods }: Offer): object {
  const members = mapValues(properties, ([, get]): PropertyDescriptor => ({ get }));
  for (const [name, [, gives, run]] of Object.entries(methods)) {
    members[name] = {
      value: (...args: never[]) => {
        const answer = run(...args);
        return gives ? answer : null;
      },
    };
  }
  // Without a prototype, whose methods other programs could call too.
  return Object.create(null, members);
}

function described(name: string, { properties, methods }: Offer): InterfaceDescriptor {
  return {
    name,
    properties: mapValues(properties, ([type]) => ({ type, access: "read" })),
    methods: mapValues(methods, ([takes, gives]) => [takes, gives, [], []]),
  };
}

function mapValues<From, To>(record: Record<string, From>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]));
}

/**
 * The socket's path in an address such as "unix:path=/run/bus,guid=…;tcp:…". The library would take paths with escaped
 * letters as they are written.
 */
function socketOf(address: string): string | undefined {
  const [, kind, path = ""] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]*)/.exec(address) ?? [];
  return kind && (kind === "abstract" ? "\0" : "") + decodeURIComponent(path);
}

async function listen(bus: MessageBus, rule: SignalRule, heard: (signal: Signal) => void): Promise<() => void> {
  const { sender, arg0, ...fields } = rule;
  const hear = ({ path = "", interface: from = "", member = "", body = [] }: Message) => {
    const signal: Signal = { path, interface: from, member, body };
    const isMeant =
      Object.entries(fields).every(([field, value]) => Reflect.get(signal, field) === value) &&
      (arg0 === undefined || body[0] === arg0);
    // An answer may arrive together with the signal, such as the number of a notice, and has to be handled first.
    if (isMeant) setImmediate(heard, signal);
  };
  bus.connection.on("message", hear);
  const text = Object.entries({ type: "signal", ...rule }).map(([field, value]) => `${field}='${value}'`);
  const watch = await bus.watch(text.join());
  return () => {
    bus.connection.off("message", hear);
    watch.remove().catch(() => {}); // fails when the bus has gone
  };
}
