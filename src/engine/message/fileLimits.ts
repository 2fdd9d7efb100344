/**
 * The organisation's limits for files. Text boxes check them before a message is sent, but scripts of web pages and
 * other clients do not.
 */
import { statSync } from "node:fs";
import type { MessageId } from "../../bridge/ids.ts";
import type { ForwardedMessage } from "../../bridge/message.ts";
import { ContentType, FileKinds } from "../../common/codes/message.ts";
import { readablizeSimpleBytes } from "../../common/fileSize.ts";
import { LARGEST_OUTSIDE, largestFile, MB } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import { policy } from "../profile/policies.ts";
import type { StoredContent } from "./checking.ts";
import { storedFile } from "./files.ts";

/** Other clients may send some that this one does not. */
const FILES: readonly unknown[] = [...FileKinds.uploaded, ContentType.kContentFileP2P, ContentType.MV_FILE];

/** Files that the organisation has already can be passed on inside it, whatever their size. */
export function refuseLargeFiles(organisation: Reader, content: StoredContent, isOutside: boolean): void {
  const refusal =
    (isOutside && tooLargeOutside(organisation, content.contentType, content)) || tooLarge(organisation, content);
  if (refusal) throw new Refusal(FAILED, refusal);
}

function tooLarge(organisation: Reader, content: StoredContent): string | undefined {
  if (!FILES.includes(content.contentType) || !("url" in content) || content.url) return undefined;
  const most = largestFile(policy(organisation, "maxTransferFileSize"));
  if (sizeOf(organisation, content) <= most) return undefined;
  return i18n.t("最大可发送文件大小{a}", { a: readablizeSimpleBytes(most) });
}

function tooLargeOutside(
  organisation: Reader,
  kind: unknown,
  content: StoredContent | ForwardedMessage,
): string | undefined {
  if ("forwardMessage" in content) {
    const items = content.forwardMessage?.messages ?? [];
    return items.map((item) => tooLargeOutside(organisation, item.type, item)).find(Boolean);
  }
  const isLarger = (most: number) => sizeOf(organisation, content) > most;
  if (FILES.includes(kind) && isLarger(LARGEST_OUTSIDE.file)) {
    return i18n.t("外部沟通时，最大支持{a}M的文件", { a: LARGEST_OUTSIDE.file / MB });
  }
  if (kind === ContentType.VIDEO && isLarger(LARGEST_OUTSIDE.video)) {
    return i18n.t("外部沟通时，最大支持{a}M的视频", { a: LARGEST_OUTSIDE.video / MB });
  }
  return undefined;
}

/**
 * What the sender says counts only where nothing else tells the size. A folder has one once it is packed
 * (`largestUploadFor`).
 */
function sizeOf(organisation: Reader, content: object): number {
  const { url, path, size }: { url?: unknown; path?: unknown; size?: unknown } = content;
  const stored = url ? storedFile(organisation, String(url)) : undefined;
  if (stored) return stored.size;
  const found = path ? statSync(String(path), { throwIfNoEntry: false }) : undefined;
  if (found?.isDirectory()) return 0;
  return found?.size ?? Number(size);
}

/** The limit for the file or packed folder of this message: its size is known only now, and the limit can be lower. */
export function largestUploadFor(organisation: Reader, message: MessageId): number {
  const isOutside = organisation.row`
    SELECT 1 FROM messages JOIN rooms ON rooms.id = room WHERE messages.id = ${message} AND outside <> 'none'`;
  return Math.min(
    largestFile(policy(organisation, "maxTransferFileSize")),
    isOutside ? LARGEST_OUTSIDE.file : Infinity,
  );
}
