import { computed } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { isSaid } from "../../../lib/message/selectable.ts";
import { quickLook } from "../../../lib/messageAccess/opening.ts";
import { copyMessages } from "../../../store/copying.ts";
import { dragMessages } from "../../../store/dragging.ts";
import type { Scene } from "../menu/messageMenu.ts";
import { useCopying } from "./copying.ts";
import { rowIdOf } from "./geometry.ts";
import { usePickedMenu } from "./pickedMenu.ts";
import { type PickedList, usePicking } from "./picking.ts";
import { useRowKeys } from "./rowKeys.ts";

interface PickedMessagesList extends PickedList {
  /** The messages of these rows, in the order of the list. */
  messagesOf: (rowIds: ReadonlySet<string>) => PageMessage[];
  source?: MessageSource;
  scene: Scene;
  /** Moves to a row that is not drawn yet. */
  leadTo: (rowId: string) => Promise<unknown>;
}

/** Lets people pick messages in a list, copy and drag them, and open their menu. */
export function usePickedMessages({ messagesOf, source, scene, leadTo, ...list }: PickedMessagesList) {
  const picking = usePicking(list);
  const { pointed, clear } = picking;
  /** A message can be recalled after it was picked. */
  const messages = () => messagesOf(picking.picked.value).filter(isSaid);
  const picked = computed(() => new Set(messages().map(({ messageId }) => rowIdOf(messageId, source))));

  useCopying(() => list.view()?.contains(document.activeElement) ?? false, messages, source);
  useRowKeys({ ...list, ...picking });
  const copy = () => copyMessages(messages());
  const menuWanted = usePickedMenu({ view: list.view, picked, pointed, scene, leadTo, copy });

  /** Opens a preview of the message if only one is picked. */
  function look(): void {
    const [first, second] = messages();
    if (first && !second) quickLook(first);
  }

  /** Dragging one of several picked messages drags all of them. */
  function dragged(event: DragEvent): void {
    const row = event.target instanceof Element && event.target.closest("article");
    if (!row || picked.value.size < 2 || !picked.value.has(row.id)) return;
    dragMessages(event, messages());
    row.addEventListener("dragend", clear, { once: true });
  }

  return { ...picking, picked, menuWanted, look, dragged };
}
