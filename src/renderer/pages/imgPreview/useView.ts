import { computed, type Ref, ref } from "vue";
import type { Point, Size } from "../../../bridge/geometry.ts";
import { fitInto } from "../../../common/pictureWindow.ts";

export const FITTED = 100;
const [SMALLEST, LARGEST] = [15, 1000];
const STEPS_APART_MS = 50;
/** A picture that exceeds the area by less than this cannot be dragged. */
const SLACK = 10;

/** The zoom after one step of the wheel, in percent. It stops at the size that fits the window. */
export function zoomed(scale: number, factor: number): number {
  const next = Math.min(Math.max(scale + Math.trunc((factor * scale) / 5), SMALLEST), LARGEST);
  return next > 90 && next < 110 ? FITTED : next;
}

/** The position of a picture in its area: fitted, zoomed, rotated and dragged. */
export function useView(picture: Ref<Size>, area: Ref<Size>) {
  const scale = ref(FITTED);
  const quarters = ref(0);
  /** Measured at the fitted size, so that the same part stays visible while zooming. */
  const dragged = ref<Point>({ x: 0, y: 0 });
  let lastStep = 0;

  const isOnItsSide = computed(() => quarters.value % 2 === 1);
  const turned = ({ width, height }: Size): Size =>
    isOnItsSide.value ? { width: height, height: width } : { width, height };
  /** The visible size, also for a rotated picture. */
  const outline = computed(() => {
    const { width, height } = fitInto(area.value, turned(picture.value));
    return { width: (width * scale.value) / FITTED, height: (height * scale.value) / FITTED };
  });
  const farthest = computed(() => ({
    x: Math.max(outline.value.width - area.value.width, 0) / 2,
    y: Math.max(outline.value.height - area.value.height, 0) / 2,
  }));
  const offset = computed(() => ({
    x: within(farthest.value.x, dragged.value.x * scale.value),
    y: within(farthest.value.y, dragged.value.y * scale.value),
  }));
  const style = computed(() => {
    const { width, height } = turned(outline.value);
    const { x, y } = offset.value;
    return {
      width: `${width}px`,
      height: `${height}px`,
      transform: `translate(calc(${x}px - 50%), calc(${y}px - 50%)) rotate(${quarters.value * 90}deg)`,
    };
  });

  function reset(): void {
    scale.value = FITTED;
    dragged.value = { x: 0, y: 0 };
  }

  /** Answers whether the zoom has changed. Touch pads send many events, so those that follow quickly are ignored. */
  function zoom({ deltaY, timeStamp }: WheelEvent): boolean {
    if (!deltaY || timeStamp - lastStep < STEPS_APART_MS) return false;
    lastStep = timeStamp;
    scale.value = zoomed(scale.value, Math.min(Math.max(-deltaY, -1), 1));
    const { x, y } = dragged.value;
    dragged.value = { x: farthest.value.x * 2 < SLACK ? 0 : x, y: farthest.value.y * 2 < SLACK ? 0 : y };
    return true;
  }

  function drag(right: number, down: number): void {
    if (scale.value <= FITTED) return;
    const { x, y } = offset.value;
    dragged.value = {
      x: within(farthest.value.x, x + right) / scale.value,
      y: within(farthest.value.y, y + down) / scale.value,
    };
  }

  function turn(): void {
    quarters.value = (quarters.value + 1) % 4;
    reset();
  }

  function upright(): void {
    quarters.value = 0;
    reset();
  }

  return { scale, turned, style, reset, zoom, drag, turn, upright, isDraggable: computed(() => scale.value > FITTED) };
}

function within(farthest: number, wanted: number): number {
  return Math.min(Math.max(wanted, -farthest), farthest);
}
