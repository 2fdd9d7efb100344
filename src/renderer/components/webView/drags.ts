import type { Point } from "../../../bridge/geometry.ts";
import type { DraggedThings, DragStep } from "../../../bridge/webView.ts";
import { pathOfFile } from "../../lib/files.ts";
import { isOfTextBox, readDrop } from "../../store/dragging.ts";

/** Stands for a dragged file, which cannot be read before it is dropped. */
const UNREAD = "/file";

/** Reports drags above a foreign page. The display sends them to our window, so the foreign page is told from here. */
export function dragsFor(tell: (step: DragStep, place: Point, what: DraggedThings) => Promise<unknown>) {
  let isOver = false;
  /**
   * Resolves when the page has handled the earlier steps, so that a drop comes last. A page that hangs does not block
   * the next drag.
   */
  let answered: Promise<unknown> = Promise.resolve();

  function pass(...drag: Parameters<typeof tell>) {
    const [step] = drag;
    const before = step === "dragEnter" ? Promise.resolve() : answered;
    answered = before.then(() => tell(...drag)).catch(() => {}); // the view is closed
  }

  function follow(step: DragStep) {
    return (event: DragEvent) => {
      const things = thingsIn(event);
      if (!things || !event.dataTransfer) return;
      isOver = true;
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
      pass(step, placeOf(event), things);
    };
  }

  return {
    dragenter: follow("dragEnter"),
    dragover: follow("dragOver"),
    /** When the pointer leaves the window, the event does not contain the dragged data any more. */
    dragleave(event: DragEvent) {
      if (isOver) pass("dragLeave", placeOf(event), { files: [] });
      isOver = false;
    },
    async drop(event: DragEvent) {
      if (!thingsIn(event)) return;
      isOver = false;
      const place = placeOf(event);
      const dropped = readDrop(event);
      const files = (await Promise.all(dropped.files.map(pathOfFile))).filter(Boolean);
      if (dropped.files.length === 0) pass("drop", place, { files, text: dropped.text });
      else pass(files.length > 0 ? "drop" : "dragLeave", place, { files });
    },
  };
}

function placeOf({ currentTarget, clientX, clientY }: DragEvent): Point {
  const { left, top } = (currentTarget as Element).getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

function thingsIn(event: DragEvent): DraggedThings | undefined {
  const { items = [], types = [] } = event.dataTransfer ?? {};
  const files = [...items].filter(({ kind }) => kind === "file").map(() => UNREAD);
  if (files.length > 0) return { files };
  return types.includes("text/plain") && !isOfTextBox(event) ? { files, text: "" } : undefined;
}
