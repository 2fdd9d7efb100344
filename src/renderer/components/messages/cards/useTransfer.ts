/*
 * Joins two sources for the card of a file: the queue of running transfers and what was found on
 * the disk. Both go into `fileButtonOf`, and `press` acts on the same task that chose the button.
 * When a transfer leaves the queue, the disk is looked at again, so that the card does not keep
 * the state from before.
 */
import { computed, watch } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { useFileOnDisk } from "../../../lib/filesOnDisk.ts";
import { needShowDownloadProgress } from "../../../lib/message/transferTasks.ts";
import { cancelTransfer, downloadMsg } from "../../../store/fileActions.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { fileButtonOf, type OnDisk } from "./fileState.ts";

/** The progress of a message's file in this list, and the button that its card shows. */
export function useTransfer(message: () => PageMessage, source: () => MessageSource) {
  const store = useMessage();
  const { found, lookAgain } = useFileOnDisk(message);

  const running = computed(
    () => store.findInFileMsgRetreatmentQueue(message()) ?? store.findInFileMsgRetreatmentQueue(message(), "upload"),
  );
  // A transfer that this list should not show counts as none, so the button is then that of a file
  // at rest.
  const task = computed(() =>
    running.value && needShowDownloadProgress(source(), message(), running.value) ? running.value : undefined,
  );
  // A file that comes to its former place, or for another message, does not change this one.
  watch(running, (now) => now || lookAgain());

  // Stays empty until the search has an answer, so that no download is offered too early. A file
  // of 0 bytes counts as empty only if the message states a larger size, and a folder never does.
  const onDisk = computed((): OnDisk => {
    if (!found.value) return {};
    if (found.value === "missing") return { isThere: false };
    const isEmpty = !found.value.isFolder && found.value.size === 0 && (message().size ?? 0) > 0;
    return { isThere: true, isEmpty };
  });

  const button = computed(() => fileButtonOf(message(), task.value, onDisk.value, source()));

  // Without a task, "download" and "retry" both start the same download.
  function press(): void {
    const shown = { message: message(), source: source() };
    if (task.value) cancelTransfer(shown, task.value.type);
    else downloadMsg(shown);
  }

  return { task, onDisk, button, press, lookAgain };
}
