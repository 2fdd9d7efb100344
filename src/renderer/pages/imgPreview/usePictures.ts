import { computed, ref, shallowRef } from "vue";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { WindowParams } from "../../../bridge/windowParams.ts";
import { usePushes, useShownAgain } from "../../lib/listening.ts";
import { isImageMsg } from "../../lib/message/kinds.ts";
import { compareIds } from "../../lib/message/order.ts";
import { getMsgUniqid } from "../../lib/message/records.ts";
import { ipcGetConversationFiles } from "../../lib/messageAccess/files.ts";

export type Direction = "left" | "right";

const PAGE = 15;
const MORE_EACH_TIME = 10;
/** How many pictures are loaded in advance on both sides. */
const AHEAD = 2;
const SENT = { left: 1, right: -1 } as const;
const FILE_OF_PICTURE = 1;

/** The list of pictures, the oldest first, and the current one. */
export function usePictures(params: WindowParams["imgPreview"]) {
  const pictures = shallowRef([params.msg]);
  const index = ref(0);
  const hasEnded = ref({ left: true, right: true });
  const picture = computed(() => pictures.value[index.value]!);

  let run = 0;
  /** Whether the pictures are those of a conversation. */
  let isPaged = false;
  let requestKey = "";
  let pageCount = PAGE;
  let anchors: Record<Direction, Pick<PageMessage, "messageId">>;
  const asking: Partial<Record<Direction, Promise<void>>> = {};

  function open({ msg, isCoversation, files = [msg] }: WindowParams["imgPreview"]): void {
    run += 1;
    isPaged = isCoversation && Boolean(msg.conversationId);
    pictures.value = isPaged ? [msg] : listed(files, msg);
    index.value = Math.max(
      pictures.value.findIndex((one) => idOf(one) === idOf(msg)),
      0,
    );
    hasEnded.value = { left: !isPaged, right: !isPaged };
    if (!isPaged) return;
    requestKey = String(Math.floor(Date.now() / 1000) * 1000);
    pageCount = PAGE;
    anchors = { left: msg, right: msg };
    for (const direction of ["left", "right"] as const) {
      asking[direction] = undefined;
      more(direction);
    }
  }

  /** Loads more pictures on this side, once at a time. */
  function more(direction: Direction): Promise<void> {
    if (hasEnded.value[direction]) return Promise.resolve();
    const own = run;
    asking[direction] ??= fetchPage(direction, own).finally(() => {
      if (own === run) asking[direction] = undefined;
    });
    return asking[direction];
  }

  /** Skips pages that only contain videos. The result is dropped when the window shows another picture meanwhile. */
  async function fetchPage(direction: Direction, own: number): Promise<void> {
    while (own === run && !hasEnded.value[direction]) {
      const count = pageCount;
      const page = await ipcGetConversationFiles({
        conversationId: pictures.value[0]!.conversationId,
        fileType: "imageAndVideo",
        isIncludeDetail: "true",
        requestKey,
        pageCount: count,
        direction: SENT[direction],
        lastFileid: { originType: 0, msgId: anchors[direction].messageId },
      });
      if (!page || own !== run) return;
      const { files, messageMap, reqIndex, totalSize } = page;
      anchors[direction] = files.at(-1) ?? anchors[direction];
      if (direction === "left" ? reqIndex + count + 1 >= totalSize : reqIndex <= count) {
        hasEnded.value = { ...hasEnded.value, [direction]: true };
      }
      const found = files.flatMap((file) => messageMap[file.messageId] ?? []).filter(isPicture);
      if (direction === "left") {
        pictures.value = [...found.toReversed(), ...pictures.value];
        index.value += found.length;
      } else {
        pictures.value = [...pictures.value, ...found];
      }
      if (found.length > 0) return;
      pageCount += MORE_EACH_TIME;
    }
  }

  /** Answers false at the end of the list. */
  async function go(direction: Direction): Promise<boolean> {
    const step = direction === "left" ? -1 : 1;
    const own = run;
    while (!pictures.value[index.value + step]) {
      if (hasEnded.value[direction]) return false;
      const before = pictures.value.length;
      await more(direction);
      const isUnanswered = pictures.value.length === before && !hasEnded.value[direction];
      if (own !== run || isUnanswered) return true;
    }
    index.value += step;
    const left = direction === "left" ? index.value : pictures.value.length - 1 - index.value;
    if (left < AHEAD) more(direction);
    return true;
  }

  /** While the latest picture is shown, others can follow. */
  async function lookForNewer(): Promise<void> {
    const own = run;
    await asking.right; // asked before they came
    if (own !== run || !isPaged || !hasEnded.value.right) return;
    hasEnded.value = { ...hasEnded.value, right: false };
    await more("right");
  }
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "message/receiveEnd" && eventName !== "message/sendEnd") return;
    const { conversationId } = picture.value;
    const isNewer = eventData.messages.some((one) => one.conversationId === conversationId && isImageMsg(one));
    if (isNewer) lookForNewer();
  });
  useShownAgain(lookForNewer);

  open(params);
  return {
    picture,
    open,
    go,
    isFirst: computed(() => index.value === 0 && hasEnded.value.left),
    isLast: computed(() => index.value === pictures.value.length - 1 && hasEnded.value.right),
  };
}

const idOf = (message: PageMessage) => message.uniqid ?? getMsgUniqid(message);

/** Whether the entry is a picture that may be shown. Entries in a list of files only tell their kind of file. */
function isPicture(message: PageMessage): boolean {
  const isOne = message.contentType === undefined ? message.messageType === FILE_OF_PICTURE : isImageMsg(message);
  return isOne && message.isNetworkLimited !== true;
}

function listed(files: PageMessage[], shown: PageMessage): PageMessage[] {
  const timeOf = ({ receivedTime, sendTime, time = 0 }: PageMessage & { time?: number }) =>
    receivedTime || sendTime || time;
  const pictures = files
    .filter(isPicture)
    .sort((one, other) => timeOf(one) - timeOf(other) || compareIds(one.messageId, other.messageId));
  return pictures.some((one) => idOf(one) === idOf(shown)) ? pictures : [shown];
}
