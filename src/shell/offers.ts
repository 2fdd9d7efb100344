import type { XClient, XEvent } from "x11";
import { ATOM, EVENT, REPLACE } from "./x11Codes.ts";
import { ask } from "./xConnection.ts";

/**
 * The data that other programs can read from us by drag and drop or by the clipboard, by type. For data that is not
 * ready yet they wait.
 */
export type Offers = ReadonlyMap<number, Buffer | Promise<Buffer | undefined>>;

const LONGEST_PART = 200_000;
const PROPERTY_CHANGES = 0x40_0000;
const STRUCTURE_CHANGES = 0x2_0000;
const REMOVED = 1;

/**
 * The unfinished requests, by the window and property for their answers. A program that gives up waiting uses the same
 * property for its next request, and a late answer to the old one would replace the new answer.
 */
const unfinished = new Map<string, XEvent>();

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
  const given = property || target;
  const place = `${requestor} ${given}`;
  const isWanted = () => unfinished.get(place) === event;
  const finish = () => isWanted() && unfinished.delete(place);
  unfinished.set(place, event);
  const offer = await offers.get(target);
  if (!isWanted()) return;
  const isLong = offer !== undefined && offer.length > LONGEST_PART;
  if (target === list) x.ChangeProperty(REPLACE, requestor, given, ATOM.ATOM, 32, [...offers.keys()]);
  else if (isLong) await putInParts(x, offer, { requestor, property: given, type: target, isWanted, finish });
  else if (offer) x.ChangeProperty(REPLACE, requestor, given, target, 8, offer);
  const isGiven = offer !== undefined || target === list;
  const answer = { requestor, selection, target, property: isGiven ? given : 0, time };
  x.SendEvent(requestor, 0, 0, { name: "SelectionNotify", ...answer });
  if (!isLong) finish();
}

interface Transfer {
  requestor: number;
  property: number;
  type: number;
  isWanted(): boolean;
  finish(): void;
}

/**
 * Sends each part once the program has removed the last one. An empty part ends the transfer. If all parts were appended
 * to the same property, the display would copy them again for each new one: with a large photo it freezes for a minute.
 */
async function putInParts(x: XClient, offer: Buffer, transfer: Transfer): Promise<void> {
  const { requestor, property, type, isWanted, finish } = transfer;
  const inParts = await ask<number>((reply) => x.InternAtom(false, "INCR", reply));
  let sent = 0;
  const end = () => {
    x.off("event", follow);
    finish();
  };
  const follow = (event: XEvent) => {
    if (!isWanted()) return end();
    if (event.wid !== requestor) return;
    if (event.type === EVENT.destroy) return end();
    if (event.type !== EVENT.property || event.atom !== property || event.state !== REMOVED) return;
    const part = offer.subarray(sent, sent + LONGEST_PART);
    x.ChangeProperty(REPLACE, requestor, property, type, 8, part);
    sent += part.length;
    if (part.length === 0) end();
  };
  x.on("event", follow);
  x.ChangeWindowAttributes(requestor, { eventMask: PROPERTY_CHANGES | STRUCTURE_CHANGES });
  x.ChangeProperty(REPLACE, requestor, property, inParts, 32, [offer.length]);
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
