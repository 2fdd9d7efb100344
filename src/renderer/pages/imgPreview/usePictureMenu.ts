import type { MenuItem } from "../../../bridge/menu.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { StickerRefusal } from "../../../common/codes/message.ts";
import { LARGEST_STICKER, MB } from "../../../common/limits.ts";
import { toast } from "../../lib/appHelper.ts";
import { showMenu } from "../../lib/contextMenu.ts";
import { addToFavourites } from "../../lib/favouriteLabel.ts";
import { relativeToAbsolute } from "../../lib/filePathUtil.ts";
import { openFile } from "../../lib/messageAccess/opening.ts";
import { fullPicture } from "../../lib/messageAccess/pictures.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { t } from "../../lib/translator.ts";
import { copyMsgFile, saveMsgAs } from "../../store/fileActions.ts";
import { forwardPicture } from "../../store/forwarding.ts";
import { collectPicture } from "../../store/messageActions.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** Actions for the current picture. Its file is downloaded again if necessary. */
export function usePictureMenu(picture: () => PageMessage) {
  const withFile = async () => ({ message: { ...picture(), fileLocalPath: await fullPicture(picture()) } });

  async function collectMessages(): Promise<void> {
    const answer = await useMessage().collectMessages({ messageIds: [picture().messageId] });
    toast(answer.code === 0 ? t("已收藏") : reasonOf(answer, t("收藏失败")));
  }

  async function forward(): Promise<void> {
    const message = picture();
    await forwardPicture(message, relativeToAbsolute(await fullPicture(message)));
  }

  async function addCustomEmotion(): Promise<void> {
    const added = await collectPicture(picture());
    if (added.errorSize) toast(t("添加失败：图片大小超过{a}M限制", { a: LARGEST_STICKER / MB }));
    else toast(added.code === 0 || added.result === StickerRefusal.isThere ? added.status : t("添加失败"));
  }

  const save = async () => saveMsgAs(await withFile());

  function show(event: MouseEvent): void {
    const items: MenuItem<() => void>[] = [
      { label: t("复制"), click: async () => copyMsgFile(await withFile()) },
      ...(picture().messageId
        ? [
            { label: t("转发"), click: forward },
            { label: addToFavourites(), click: collectMessages },
          ]
        : []),
      { label: t("保存"), click: save },
      { label: t("添加到表情"), click: addCustomEmotion },
      { label: t("用默认图片查看器打开"), click: async () => openFile(await fullPicture(picture())) },
    ];
    showMenu(items, event.button === 2 ? {} : { x: event.clientX, y: event.clientY });
  }

  return { show, save };
}
