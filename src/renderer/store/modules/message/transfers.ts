import type { SomeMessage } from "../../../lib/message/kinds.ts";
import {
  type FileLoad,
  getTaskKeyFromQueue,
  joinTasks,
  type TransferKind,
  withoutScene,
} from "../../../lib/message/transferTasks.ts";
import type { MessageState } from "./state.ts";

export type TransferMutations = ReturnType<typeof transferMutations>;

/** The files that are on their way, one task for each. */
export function transferMutations(state: Pick<MessageState, "fileMessagePretreatmentQueue">) {
  /** "removeScene": the task's first list stops showing the transfer with the task's message. */
  function UPDATE_FILE_MESSAGE_TO_QUEUE({
    operation,
    task,
  }: {
    operation: "add" | "removeScene" | "delete";
    task: FileLoad;
  }): void {
    const key = getTaskKeyFromQueue(task.message, task.type);
    const queue = { ...state.fileMessagePretreatmentQueue };
    const running = queue[key];
    const [source] = task.sources;
    if (operation === "delete") delete queue[key];
    if (operation === "add") queue[key] = running ? joinTasks(running, task) : task;
    if (operation === "removeScene" && running) {
      queue[key] = source === undefined ? running : withoutScene(running, source, task.message);
    }
    state.fileMessagePretreatmentQueue = queue;
  }

  return {
    UPDATE_FILE_MESSAGE_TO_QUEUE,
    findInFileMsgRetreatmentQueue: (message: SomeMessage, kind?: TransferKind): FileLoad | undefined =>
      state.fileMessagePretreatmentQueue[getTaskKeyFromQueue(message, kind)],
  };
}
