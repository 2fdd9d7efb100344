import { pathToFileURL } from "node:url";
import type { XClient } from "x11";
import { atomsOf, give, type Offers, packed, SELECTION_REQUEST } from "./offers.ts";
import { connectToDisplay, type XWindow } from "./xConnection.ts";

/** What is put on the clipboard. */
export interface CopiedFile {
  path: string;
  /** By type. Our own pages read them when it is pasted; to other programs they say nothing. */
  marks: Record<string, string>;
}

const NAMES = [
  ...["CLIPBOARD", "TARGETS", "text/uri-list", "x-special/gnome-copied-files", "chromium/x-web-custom-data"],
  ...["UTF8_STRING", "text/plain;charset=utf-8", "text/plain"],
] as const;

/** Copies files as file managers do, which pages cannot: they can be pasted into folders and mails. */
export class FileCopies {
  readonly #x: XClient;
  readonly #names: Record<(typeof NAMES)[number], number>;
  readonly #owner: XWindow;
  #offers: Offers = new Map();

  static async connect(): Promise<FileCopies> {
    const { client, screen } = await connectToDisplay();
    return new FileCopies(client, screen[0]?.root ?? 0, await atomsOf(client, NAMES));
  }

  private constructor(x: XClient, root: XWindow, names: Record<(typeof NAMES)[number], number>) {
    this.#x = x;
    this.#names = names;
    this.#owner = x.AllocID();
    x.CreateWindow(this.#owner, root, -100, -100, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
    x.on("event", (event) => {
      if (event.type === SELECTION_REQUEST) give(x, this.#offers, names.TARGETS, event);
    });
  }

  /** Until something else is copied, wherever that is. */
  copy({ path, marks }: CopiedFile): void {
    const address = pathToFileURL(path).href;
    const text = Buffer.from(path);
    this.#offers = new Map([
      [this.#names["x-special/gnome-copied-files"], Buffer.from(`copy\n${address}`)],
      [this.#names["text/uri-list"], Buffer.from(`${address}\r\n`)],
      [this.#names["chromium/x-web-custom-data"], packed(marks)],
      [this.#names.UTF8_STRING, text],
      [this.#names["text/plain;charset=utf-8"], text],
      [this.#names["text/plain"], text],
    ]);
    this.#x.SetSelectionOwner(this.#owner, this.#names.CLIPBOARD, 0);
  }
}
