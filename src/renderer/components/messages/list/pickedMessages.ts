import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { quickLook } from "../../../lib/messageAccess/opening.ts";
import { dragMessages } from "../../../store/dragging.ts";
import type { Scene } from "../menu/messageMenu.ts";
import { useCopying } from "./copying.ts";
import { usePickedMenu } from "./pickedMenu.ts";
import { type PickedList, usePicking } from "./picking.ts";
import { useRowKeys } from "./rowKeys.ts";

interface PickedMessagesList extends PickedList {
  /** Of these rows, in their order. */
  messagesOf: (rowIds: ReadonlySet<string>) => PageMessage[];
  source?: MessageSource;
  scene: Scene;
  /** Until its row is drawn. */
  leadTo: (rowId: string) => Promise<unknown>;
}

/** The messages of a list that the pointer has picked, with all that can be done with them there. */
export function usePickedMessages({ messagesOf, source, scene, leadTo, ...list }: PickedMessagesList) {
  const picking = usePicking(list);
  const { picked, pointed } = picking;
  const messages = () => messagesOf(picked.value);

  useCopying(() => list.view()?.contains(document.activeElement) ?? false, messages, source);
  useRowKeys({ ...list, ...picking });
  const menuWanted = usePickedMenu({ view: list.view, picked, pointed, scene, leadTo });

  /** The one that is picked alone, without opening its file. */
  function look(): void {
    const [first, second] = messages();
    if (first && !second) quickLook(first);
  }

  /** Whoever drags one of several drags all of them. */
  function dragged(event: DragEvent): void {
    const row = event.target instanceof Element && event.target.closest("article");
    if (row && picked.value.size > 1 && picked.value.has(row.id)) dragMessages(event, messages());
  }

  return { ...picking, menuWanted, look, dragged };
}
