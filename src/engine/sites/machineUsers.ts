import { readFile } from "node:fs/promises";
import type { Socket } from "node:net";

/** The number by which the system knows a user of this machine. Empty for a program that has closed its connection. */
export type MachineUser = string;

/** The system's lists of connections. Programs that use IPv6 for all addresses stand in the second one. */
const LISTS = ["/proc/net/tcp", "/proc/net/tcp6"];

export const thisUser = (): MachineUser => String(process.geteuid!());

/** The user whose program has opened a connection from this machine. */
export async function userBehind(connection: Socket): Promise<MachineUser> {
  const { remoteAddress = "", remotePort = 0, localAddress = "", localPort = 0 } = connection;
  const ends = `${endAt(remoteAddress, remotePort)} (?:0{16}FFFF0000)?${endAt(localAddress, localPort)}`;
  const line = new RegExp(`${ends}(?: +\\S+){4} +(?<user>\\d+) +\\d+ +(?<file>\\d+) `);
  // A list that is read while connections come and go may lack one.
  const { user = "", file } = (line.exec(await connectionsNow()) ?? line.exec(await connectionsNow()))?.groups ?? {};
  // Connections that were closed count as the administrator's.
  return file === "0" ? "" : user;
}

/** One end of a connection as these lists write it. */
function endAt(address: string, port: number): string {
  const hex = (value: number, digits: number) => value.toString(16).toUpperCase().padStart(digits, "0");
  const bytes = address.split(".").map((part) => hex(Number(part), 2));
  return `${bytes.reverse().join("")}:${hex(port, 4)}`;
}

let reading = Promise.resolve("");
let next: Promise<string> | undefined;

/** Reads the lists once for all who wait, because that takes long on a machine with thousands of connections. */
function connectionsNow(): Promise<string> {
  next ??= reading.then(() => {
    next = undefined;
    reading = Promise.all(LISTS.map((list) => readFile(list, "latin1").catch(() => ""))).then((lists) =>
      lists.join(""),
    );
    return reading;
  });
  return next;
}
