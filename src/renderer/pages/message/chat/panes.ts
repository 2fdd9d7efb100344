/*
 * Holds the size of a pane, from the cache first and from the stored value once mounted, and lets
 * a line be dragged to change it.
 */
import { computed, onMounted, ref } from "vue";
import { getValue, getValueFromCache, saveLayoutSize } from "../../../lib/windowTool.ts";

type Pane = "homeEditor" | "homeSideBar";

/** A pane whose size somebody has chosen once stays so in every chat. */
export function usePane(name: Pane, limits: () => { least: number; most: number }) {
  const wanted = ref(getValueFromCache(name));
  onMounted(async () => {
    wanted.value = await getValue(name);
  });
  // The wish is limited only on reading: 800 with a most of 600 shows 600, and grows again when
  // the limits allow.
  const size = computed(() => {
    const { least, most } = limits();
    return Math.max(least, Math.min(most, wanted.value));
  });

  /** Towards the pane's own side is smaller. */
  function startDrag({ clientX, clientY, pointerId, currentTarget }: PointerEvent): void {
    const line = currentTarget as HTMLElement;
    const start = size.value;
    const move = (event: PointerEvent) => {
      // Moving up or left enlarges: from 300, 40 px upwards gives an editor of 340.
      wanted.value = start + (name === "homeEditor" ? clientY - event.clientY : clientX - event.clientX);
    };
    line.setPointerCapture(pointerId);
    line.addEventListener("pointermove", move);
    line.addEventListener(
      "lostpointercapture",
      () => {
        line.removeEventListener("pointermove", move);
        // Drops what was dragged beyond the limits, so that it does not come back later.
        wanted.value = size.value;
        if (size.value !== start) saveLayoutSize(name, size.value);
      },
      { once: true },
    );
  }

  return { size, startDrag };
}
