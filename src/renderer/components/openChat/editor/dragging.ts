import Quill, { type Range } from "quill/core";
import { type Dropped, dragOutOfTextBox, isOfTextBox, readDrop } from "../../../store/dragging.ts";
import type { Box } from "./box.ts";
import { recordOf } from "./embedRecords.ts";
import { embedAt } from "./embeds.ts";

/** Content dragged inside the text box is moved. Content from elsewhere is inserted where it is dropped. */
export function listenToDrags(box: Box, take: (dropped: Dropped) => void): void {
  const { quill } = box;
  let held: Range | undefined;

  function rangeOf({ target }: DragEvent): Range | null {
    const embed = target instanceof Element && target.matches("[draggable=true]") && Quill.find(target);
    return embed && !(embed instanceof Quill) ? { index: quill.getIndex(embed), length: 1 } : quill.getSelection();
  }

  function start(event: DragEvent): void {
    const range = rangeOf(event);
    // The browser would only show and transfer a part of several elements.
    if (range && box.read(range).ops.length === 1) {
      held = range;
      const embed = range.length === 1 && embedAt(event.target);
      dragOutOfTextBox(event, embed ? recordOf(embed.kind, embed.data).fileLocalPath : undefined);
    } else event.preventDefault();
  }

  function over(event: DragEvent): void {
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
    box.moveCursorTo(event);
  }

  function drop(event: DragEvent): void {
    // The editor would insert dropped pictures in its own way.
    event.stopPropagation();
    box.moveCursorTo(event);
    const dropped = readDrop(event);
    if (!isOfTextBox(event)) take(dropped);
    else if (held) box.move(held);
  }

  const { container } = quill;
  container.addEventListener("dragstart", start);
  container.addEventListener("dragover", over);
  container.addEventListener("drop", drop, { capture: true });
}
