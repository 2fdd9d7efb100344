import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { XClient, XEvent } from "x11";
import { atomsOf, give, type Offers, packed } from "./offers.ts";
import { EVENT } from "./x11Codes.ts";
import { ask, connectToDisplay, type XWindow } from "./xConnection.ts";

/** A file that is copied to the clipboard. */
export interface CopiedFile {
  path: string;
  /** Data for the client's own pages, by type. Other programs ignore them. */
  marks: Record<string, string>;
  /** Other programs get a picture as PNG instead of the file. They wait until `finishCopy` has it. */
  isPicture: boolean;
  /** Copied only if this text still stands on the clipboard: somebody may have copied something else since. */
  after?: string;
}

const NAMES = [
  "CLIPBOARD",
  "TARGETS",
  "text/uri-list",
  "x-special/gnome-copied-files",
  "chromium/x-web-custom-data",
  "image/png",
  "UTF8_STRING",
  "text/plain;charset=utf-8",
  "text/plain",
  "INCR",
  "_KELVO_PASTED",
] as const;

const PROPERTY_CHANGES = 0x40_0000;
const NEW_VALUE = 0;
const REMOVE = 1;
const WHOLE = 0x1fff_ffff;
/** How long to wait for the text of another program, which may hang. */
const PATIENCE_MS = 1000;

type Offer = [type: number, data: Buffer | Promise<Buffer | undefined>];

/**
 * The clipboard operations that a page cannot do: copying files so that file managers understand them, and copying
 * while the window does not have the focus, as after a click in a menu.
 */
export class Clipboard {
  readonly #x: XClient;
  readonly #names: Record<(typeof NAMES)[number], number>;
  readonly #owner: XWindow;
  #offers: Offers = new Map();
  /** The copied picture that is still being made ready. */
  #awaited = "";
  #finish: (picture: Buffer | undefined) => void = () => {};
  #heard: (event: XEvent) => void = () => {};
  #latestRead: Promise<string> = Promise.resolve("");

  static async connect(): Promise<Clipboard> {
    const { client, screen } = await connectToDisplay();
    return new Clipboard(client, screen[0]?.root ?? 0, await atomsOf(client, NAMES));
  }

  private constructor(x: XClient, root: XWindow, names: Record<(typeof NAMES)[number], number>) {
    this.#x = x;
    this.#names = names;
    this.#owner = x.AllocID();
    x.CreateWindow(this.#owner, root, -100, -100, 1, 1, 0, 0, 0, 0, {
      overrideRedirect: 1,
      eventMask: PROPERTY_CHANGES,
    });
    x.on("event", (event) => {
      if (event.type === EVENT.selectionRequest) give(x, this.#offers, names.TARGETS, event);
      else this.#heard(event);
    });
  }

  /** Puts the file on the clipboard. */
  async copyFile({ path, marks, isPicture, after }: CopiedFile): Promise<void> {
    if (after !== undefined && (await this.read()) !== after) return;
    const address = pathToFileURL(path).href;
    const asFile: Offer[] = [
      [this.#names["x-special/gnome-copied-files"], Buffer.from(`copy\n${address}`)],
      [this.#names["text/uri-list"], Buffer.from(`${address}\r\n`)],
      ...this.#asText(path),
    ];
    this.#offer([
      [this.#names["chromium/x-web-custom-data"], packed(marks)],
      ...(isPicture ? [[this.#names["image/png"], this.#pictureOf(path)] satisfies Offer] : asFile),
    ]);
  }

  #pictureOf(path: string): Promise<Buffer | undefined> {
    this.#finish(undefined);
    const { promise, resolve } = Promise.withResolvers<Buffer | undefined>();
    this.#awaited = path;
    this.#finish = resolve;
    return promise;
  }

  finishCopy(path: string, picture: Buffer | undefined): void {
    if (path === this.#awaited) this.#finish(picture);
  }

  write(text: string, marks: CopiedFile["marks"]): void {
    this.#offer([[this.#names["chromium/x-web-custom-data"], packed(marks)], ...this.#asText(text)]);
  }

  /** The text on the clipboard, or an empty one if there is none. */
  read(): Promise<string> {
    this.#latestRead = this.#latestRead.then(() => Promise.race([this.#readNow(), sleep(PATIENCE_MS, "")]));
    return this.#latestRead;
  }

  #asText(text: string): Offer[] {
    const data = Buffer.from(text);
    return [
      [this.#names.UTF8_STRING, data],
      [this.#names["text/plain;charset=utf-8"], data],
      [this.#names["text/plain"], data],
    ];
  }

  #offer(offers: Offer[]): void {
    this.#offers = new Map(offers);
    this.#x.SetSelectionOwner(this.#owner, this.#names.CLIPBOARD, 0);
  }

  async #readNow(): Promise<string> {
    const { CLIPBOARD, UTF8_STRING, INCR, _KELVO_PASTED: place } = this.#names;
    const answered = this.#next(({ type }) => type === EVENT.selectionNotify);
    this.#x.ConvertSelection(this.#owner, CLIPBOARD, UTF8_STRING, place, 0);
    if ((await answered).property === 0) return "";
    let isNext = this.#nextPart();
    const { type, data } = await this.#take(place);
    if (type !== INCR) return String(data);
    // A long text arrives in parts. Each part is sent after the last one was read, and an empty part ends it.
    const parts: Buffer[] = [];
    for (;;) {
      await isNext;
      isNext = this.#nextPart();
      const part = await this.#take(place);
      if (part.data.length === 0) return String(Buffer.concat(parts));
      parts.push(part.data);
    }
  }

  #next(isIt: (event: XEvent) => boolean): Promise<XEvent> {
    return new Promise((resolve) => {
      this.#heard = (event) => isIt(event) && resolve(event);
    });
  }

  #nextPart(): Promise<XEvent> {
    const { _KELVO_PASTED: place } = this.#names;
    return this.#next(({ type, atom, state }) => type === EVENT.property && atom === place && state === NEW_VALUE);
  }

  #take(place: number): Promise<{ type: number; data: Buffer }> {
    return ask((reply) => this.#x.GetProperty(REMOVE, this.#owner, place, 0, 0, WHOLE, reply));
  }
}
