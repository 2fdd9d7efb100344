import { onBeforeUnmount, onMounted } from "vue";
import type { Size } from "../../../bridge/geometry.ts";
import type { RemoteOperation } from "../../../bridge/media.ts";
import { KEY_TYPE } from "../../../common/codes/remote.ts";
import { createOperations, type Position } from "./operations.ts";

/** Listeners that send mouse and keys on the picture to the other computer. */
export function useInput(
  picture: () => HTMLElement,
  screenSize: () => Size | undefined,
  send: (operations: RemoteOperation[]) => void,
) {
  const operations = createOperations(send);
  const scale = devicePixelRatio;

  /** During a drag the position may be outside of the picture. */
  function positionOf({ clientX, clientY }: MouseEvent): Position {
    const { width, height } = screenSize() ?? { width: 0, height: 0 };
    const shown = picture().getBoundingClientRect();
    // The last pixel of the picture has to reach the last pixel of the screen, because some desktops open something
    // there.
    const along = (offset: number, length: number, pixels: number) =>
      Math.max(0, offset >= length - 1 ? pixels - 1 : Math.floor((offset * pixels) / length) || 0);
    return {
      xPos: along(clientX - shown.left, shown.width, width),
      yPos: along(clientY - shown.top, shown.height, height),
    };
  }

  const press = (isDown: boolean) => (event: MouseEvent) => {
    event.preventDefault();
    if (isDown) picture().focus();
    operations.press(event.button, isDown, positionOf(event));
  };
  const onPicture = {
    // Also reports a button that is released outside of the picture.
    pointerdown: ({ pointerId }: PointerEvent) => picture().setPointerCapture(pointerId),
    mousedown: press(true),
    mouseup: press(false),
    mousemove: (event: MouseEvent) => operations.move(positionOf(event)),
    wheel(event: WheelEvent) {
      event.preventDefault();
      operations.turnWheel(event.deltaY / scale, positionOf(event));
    },
    contextmenu: (event: Event) => event.preventDefault(),
  };

  const type = (keyOp: KEY_TYPE) => (event: KeyboardEvent) => {
    event.preventDefault();
    operations.type(keyOp, event.keyCode, event);
  };
  const inWindow = { keydown: type(KEY_TYPE.DOWN), keyup: type(KEY_TYPE.UP), blur: operations.release };

  onMounted(() => {
    for (const [name, hear] of Object.entries(onPicture)) {
      picture().addEventListener(name, hear as EventListener, { passive: false });
    }
    for (const [name, hear] of Object.entries(inWindow)) addEventListener(name, hear as EventListener);
  });
  onBeforeUnmount(() => {
    for (const [name, hear] of Object.entries(onPicture)) picture().removeEventListener(name, hear as EventListener);
    for (const [name, hear] of Object.entries(inWindow)) removeEventListener(name, hear as EventListener);
  });

  return { release: operations.release };
}
