/*
 * Runs one scenario through both ways of searching: a fake display answers the calls of
 * `NewWindows`, and a fake owner records what it takes. The window is missing from the first look
 * and listed in the second, so a search that looks once would never resolve.
 */
import { expect, test } from "vitest";
import type { XClient, XDisplay } from "x11";
import { NewWindows } from "./newWindows.ts";
import type { Atoms } from "./xConnection.ts";

const [ROOT, WINDOW, PID] = [1, 2, 300];
const atoms = { _NET_CLIENT_LIST: 10, _MOTIF_WM_HINTS: 11, _NET_WM_PID: 12 } as Atoms;

type Found = (newWindows: NewWindows, isOwn: (pid: number) => boolean) => Promise<number>;
test.each<[string, Found]>([
  ["only", (newWindows, isOwn) => newWindows.expectFirst(isOwn)],
  ["first", (newWindows, isOwn) => new Promise((taken) => newWindows.expectAll(isOwn, taken))],
])(
  "the %s window is found although it was opened before and the window manager is just adding its frame",
  async (_, find) => {
    let looks = 0;
    const property = (name: number) => {
      // Empty on the first read, `[2]` from then on. `QueryTree` never reports children, so this
      // list is the only way to the window.
      if (name === atoms._NET_CLIENT_LIST) return looks++ === 0 ? [] : [WINDOW];
      // The 1 makes the frame hints non-empty, so `appeared` goes straight on to `frameNamed`
      // without a property event.
      return [name === atoms._NET_WM_PID ? PID : 1];
    };
    const client = {
      ChangeWindowAttributes: () => {},
      QueryTree: (_window: number, reply: (error: null, tree: object) => void) => reply(null, { children: [] }),
      GetProperty: (...args: unknown[]) => {
        const reply = args.at(-1) as (error: null, value: { data: Buffer }) => void;
        reply(null, { data: Buffer.from(Uint32Array.from(property(args[2] as number)).buffer) });
      },
    } as unknown as XClient;
    const taken: number[] = [];
    const owner = { windows: () => taken, take: (window: number) => taken.push(window) };
    const newWindows = new NewWindows({ client, resource_mask: 0 } as XDisplay, ROOT, atoms, owner);

    expect(await find(newWindows, (pid) => pid === PID)).toBe(WINDOW);
    expect(taken).toEqual([WINDOW]);
  },
);
