import { computed, nextTick, type Ref, ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MeetingAttachment } from "../../../bridge/meetings.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { FavoriteMessage } from "../../../bridge/pageMessage.ts";
import { LARGEST_MEETING_ATTACHMENT, MB, MOST_MEETING_ATTACHMENTS } from "../../../common/limits.ts";
import { toast } from "../../lib/appHelper.ts";
import { selector } from "../../lib/filedialog.ts";
import { relativeToAbsolute } from "../../lib/filePathUtil.ts";
import { isFileExist } from "../../lib/files.ts";
import { usePushes } from "../../lib/listening.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";
import { downloadFile } from "./attachedFiles.ts";

/** An attached file, uploaded or still being uploaded. */
export interface ShownAttachment extends MeetingAttachment {
  /** The file's path on this machine, by which it is known until it has an id. */
  file_id_tempt?: string;
  fileStatus?: "uploading" | "uploadFinish";
  percentage?: number;
}

export const identityOf = ({ file_id_tempt, tarnfile, tarnvideo, image }: ShownAttachment): string =>
  file_id_tempt || tarnfile?.file_id || tarnvideo?.file_id || image || "";
const nameIn = (path: string) => path.split(/[\\/]/).at(-1) ?? "";
export const isUploading = ({ fileStatus }: ShownAttachment): boolean => fileStatus === "uploading";
/** The attachments as they are stored, without the fields about the upload. */
export const stored = (list: readonly ShownAttachment[]): MeetingAttachment[] =>
  list
    .filter((entry) => !isUploading(entry))
    .map(({ file_id_tempt, fileStatus, percentage, ...attachment }) => attachment);

export type AttachmentNews = { arrived: MeetingAttachment } | { removed: ShownAttachment };

/**
 * The files of a meeting, in the form that books it and in its details. `changed` hears of each file that has arrived or
 * was taken out, also when the view has gone meanwhile.
 */
export function useAttachments(list: Ref<ShownAttachment[]>, changed: (news: AttachmentNews) => void = () => {}) {
  const isChoosingFavourite = ref(false);
  const isFull = computed(() => list.value.length >= MOST_MEETING_ATTACHMENTS);

  const at = (id: string) => list.value.findIndex((entry) => identityOf(entry) === id);
  const replace = (id: string, changes: Partial<ShownAttachment>) => {
    list.value = list.value.map((entry) => (identityOf(entry) === id ? { ...entry, ...changes } : entry));
  };

  usePushes(({ eventName, eventData }) => {
    if (eventName !== "meeting/kelvo_uploadAttachFileProcess") return;
    replace(encodeURI(eventData.file_path), { percentage: Math.ceil(eventData.percent) });
  });

  function refusesMore(): boolean {
    if (isFull.value) toast(t("最多可添加{a}个附件", { a: MOST_MEETING_ATTACHMENTS }));
    return isFull.value;
  }

  async function upload(path: string, file_name: string, size: number): Promise<void> {
    if (size > LARGEST_MEETING_ATTACHMENT) {
      return toast(t("不可添加超过{a}M的文件", { a: LARGEST_MEETING_ATTACHMENT / MB }));
    }
    if (refusesMore()) return;
    const id = encodeURI(path);
    const entry: ShownAttachment = { file_id_tempt: id, file_name, size, fileStatus: "uploading", percentage: 0 };
    list.value = [...list.value, entry];
    const uploaded = await request("meeting/uploadAttachFile", { file_path: path, file_name, file_size: size });
    if (at(id) < 0) return; // it was removed during the upload
    if (uploaded.code === 0) {
      replace(id, { ...uploaded.data, fileStatus: "uploadFinish", percentage: 100 });
      changed({ arrived: uploaded.data });
    } else {
      toast(reasonOf(uploaded, t("上传失败")));
      list.value = list.value.filter((one) => identityOf(one) !== id);
    }
  }

  async function addLocal(): Promise<void> {
    const paths = await selector().catch(() => []); // the person has cancelled
    for (const { path, size, isFolder } of await ipcInvoke("look_at_files", paths)) {
      if (isFolder || at(encodeURI(path)) >= 0) continue;
      void upload(path, nameIn(path), size);
      await nextTick(); // so that the owner has the longer list
    }
  }

  async function addFavourite(favourite: FavoriteMessage | undefined): Promise<void> {
    isChoosingFavourite.value = false;
    if (!favourite) return;
    const { fileLocalPath, fileId, videoId, size = 0 } = favourite;
    const id = fileId || videoId || "";
    const present = fileLocalPath ? relativeToAbsolute(fileLocalPath) : "";
    const name = favourite.name || nameIn(present) || t("图片");
    const isPresent = present !== "" && (await isFileExist(present));
    const path = isPresent ? present : await downloadFile(id, name, Number(size));
    const [found] = path ? await ipcInvoke("look_at_files", [path]) : [];
    if (found) await upload(path, name, found.size);
  }

  function remove(entry: ShownAttachment): void {
    // The same file may have been added twice. An entry that is being uploaded is replaced now and then.
    const exact = list.value.indexOf(entry);
    const place = exact < 0 ? at(identityOf(entry)) : exact;
    if (place < 0) return;
    list.value = list.value.toSpliced(place, 1);
    if (!isUploading(entry)) changed({ removed: entry });
  }

  return { isFull, isChoosingFavourite, refusesMore, addLocal, addFavourite, remove };
}
