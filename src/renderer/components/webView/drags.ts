import type { Point } from "../../../bridge/geometry.ts";
import type { DraggedThings, DragStep } from "../../../bridge/webView.ts";
import { pathOfFile } from "../../lib/files.ts";
import { isOfTextBox, readDrop } from "../../store/dragging.ts";

/** Stands for a file that nobody may read before it is dropped. */
const UNREAD = "/file";

/** What is dragged over a foreign page. The display tells our window, whatever lies in it: the page hears it from us. */
export function dragsFor(tell: (step: DragStep, place: Point, what: DraggedThings) => Promise<unknown>) {
  let isOver = false;
  /** A page gets no drop before it has answered to all that came before. One that hangs holds up no later drag. */
  let answered: Promise<unknown> = Promise.resolve();

  function pass(...drag: Parameters<typeof tell>) {
    const [step] = drag;
    const before = step === "dragEnter" ? Promise.resolve() : answered;
    answered = before.then(() => tell(...drag)).catch(() => {}); // the view has closed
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
    /** Whoever leaves our window takes along what the event would name. */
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
