/*
 * Holds the visible state of the red dots and stores every change through the engine. Two dots are
 * read at start, and a message from another window can switch all three at once.
 */
import { shallowReactive } from "vue";
import type { RedPointType } from "../../../bridge/commands/features.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { useWindowMessages } from "../../lib/listening.ts";

export const RedPoint = { more: 0, aboutEntry: 1, aboutWindow: 2 } as const;

/** Red dots that lead to an update, one at each step. Each is stored until the person has clicked there. */
export function useRedPoints() {
  const shown = shallowReactive<Partial<Record<RedPointType, boolean>>>({});

  async function read(redPointType: RedPointType): Promise<void> {
    const { code, data } = await request("features/redPointConfig", { mode: 1, redPointType });
    // Assigns only if nothing is known yet, so a dot cleared or shown while the request was
    // running is not overwritten by the older stored value.
    if (code === 0) shown[redPointType] ??= data.show;
  }

  function set(redPointType: RedPointType, show: boolean): void {
    // Shown first and stored without waiting, so the dot reacts to the click immediately.
    shown[redPointType] = show;
    request("features/redPointConfig", { mode: 0, redPointType, show });
  }

  read(RedPoint.more);
  read(RedPoint.aboutEntry);
  useWindowMessages({
    showAllRedPoint(show) {
      for (const type of Object.values(RedPoint)) set(type, show);
    },
  });
  return { shown, clear: (type: RedPointType) => set(type, false) };
}
