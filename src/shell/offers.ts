import type { XClient, XEvent } from "x11";
import { ask } from "./xConnection.ts";

/**
 * The data that other programs can read from us by drag and drop or by the clipboard, by type. For data that is not
 * ready yet they wait.
 */
export type Offers = ReadonlyMap<number, Buffer | Promise<Buffer | undefined>>;

const REPLACE = 0;
const APPEND = 2;
const LONGEST_PART = 200_000;
const ATOM = 4;
export const SELECTION_REQUEST = 30;

export async function atomsOf<Name extends string>(x: XClient, names: readonly Name[]): Promise<Record<Name, number>> {
  const atoms = names.map(async (name) => [name, await ask<number>((reply) => x.InternAtom(false, name, reply))]);
  return Object.fromEntries(await Promise.all(atoms));
}

/**
 * Answers a program that asks for the available types or for the data of one type. `list` is the type that stands for
 * the list of all types.
 */
export async function give(x: XClient, offers: Offers, list: number, event: XEvent): Promise<void> {
  const { requestor, selection, target, property, time } = event;
  const offer = await offers.get(target);
  const given = property || target;
  if (target === list) x.ChangeProperty(REPLACE, requestor, given, ATOM, 32, [...offers.keys()]);
  else if (offer) put(x, offer, requestor, given, target);
  const isGiven = offer !== undefined || target === list;
  const answer = { requestor, selection, target, property: isGiven ? given : 0, time };
  x.SendEvent(requestor, 0, 0, { name: "SelectionNotify", ...answer });
}

/** Writes data into a property of the other program's window, in parts that are small enough for one request. */
function put(x: XClient, offer: Buffer, requestor: number, property: number, type: number): void {
  x.ChangeProperty(REPLACE, requestor, property, type, 8, offer.subarray(0, LONGEST_PART));
  for (let at = LONGEST_PART; at < offer.length; at += LONGEST_PART)
    x.ChangeProperty(APPEND, requestor, property, type, 8, offer.subarray(at, at + LONGEST_PART));
}

/** Encodes data in the format in which the browser stores custom types of pages. */
export function packed(marks: Record<string, string>): Buffer {
  const number = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  const texts = Object.entries(marks)
    .flat()
    .flatMap((text) => {
      const letters = Buffer.from(text, "utf16le");
      return [number(text.length), letters, Buffer.alloc(-letters.length & 3)];
    });
  const content = Buffer.concat([number(Object.keys(marks).length), ...texts]);
  return Buffer.concat([number(content.length), content]);
}
