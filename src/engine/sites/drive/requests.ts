import type { CaboraAuth } from "../../../bridge/drive.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { i18n } from "../../../common/translator.ts";
import { FAILED, Refusal } from "../../answers.ts";
import { provideSingleChat } from "../../conversation/creating.ts";
import { askForDocument } from "../../drive/applications.ts";
import {
  forgetUnsaved,
  keepUnsaved,
  markNow,
  nameDocument,
  openDocument,
  saveDocument,
  versionsOf,
} from "../../drive/documents.ts";
import { askPerson, forgetHidden, sendOrder } from "../../drive/questions.ts";
import { remove } from "../../drive/sharing.ts";
import { isDriveSwitchedOn } from "../../drive/state.ts";
import type { Reply, Visit } from "../visit.ts";
import { savedParts } from "./documentPage.ts";

export const SWITCHED_OFF = "本单位已停用云盘";

const DONE: Reply = { status: 204, body: "" };

/** Handles the forms behind the buttons of the drive's pages. What needs a dialog is passed to the person's client. */
export function answerForm(visit: Visit, person: UserId, form: URLSearchParams): Reply {
  try {
    return act(visit, person, form) ?? DONE;
  } catch (error) {
    if (error instanceof Refusal) return { status: 409, body: error.message };
    throw error;
  }
}

function act({ organisation, address }: Visit, person: UserId, form: URLSearchParams): Reply | undefined {
  const given = (name: string) => form.get(name) ?? "";
  const docId = address.searchParams.get("docid") ?? "";
  const at = { x: Number(given("x")) || 0, y: Number(given("y")) || 0 };
  const point = { positionX: at.x, positionY: at.y };
  const written = { text: given("text"), readAs: Number(given("version")) };
  const line = { page: given("page"), step: Number(given("step")), from: given("from") };

  if (given("do") === "keep") {
    keepUnsaved(organisation, person, docId, written, line);
    return undefined;
  }
  if (given("do") === "forget") {
    forgetUnsaved(organisation, person, docId, line);
    return undefined;
  }
  if (!isDriveSwitchedOn(organisation)) throw new Refusal(FAILED, i18n.t(SWITCHED_OFF));
  switch (given("do")) {
    case "save": {
      const saved = saveDocument(organisation, person, docId, written, line);
      const parts = savedParts({ organisation }, openDocument(organisation, person, docId)!);
      const elsewhere = markNow(organisation, person, docId, "");
      return { headers: { "Content-Type": "application/json" }, body: JSON.stringify({ ...saved, parts, elsewhere }) };
    }
    case "name":
      nameDocument(organisation, person, docId, given("title"));
      return undefined;
    case "remove":
      remove(organisation, person, given("place"));
      return undefined;
    case "ask":
      askForDocument(
        organisation,
        person,
        { id: docId, shareCode: address.searchParams.get("scode") ?? "" },
        given("reason"),
      );
      return undefined;

    case "share": {
      const purpose = { kind: "share", place: given("place"), level: Number(given("level")) as CaboraAuth } as const;
      const asked = { ...point, disabledUserIds: [person], title: i18n.t("共享给") };
      askPerson(organisation, person, "cabora/kelvo_selectContactsForMVDrive", asked, purpose);
      return undefined;
    }
    case "mention": {
      const purpose = { kind: "mention", document: docId, content: given("content") } as const;
      const asked = { ...point, selectedContacts: [], type: "" };
      askPerson(organisation, person, "cabora/kelvo_selectContacts", asked, purpose);
      return undefined;
    }
    case "send": {
      const documents = form.getAll("document");
      const purpose = { kind: "send", documents } as const;
      if (docId) {
        const asked = { ...point, from: "headerbar", docId };
        askPerson(organisation, person, "cabora/kelvo_showForwardDialogForNotaros", asked, purpose);
      } else {
        if (documents.length === 0) throw new Refusal(FAILED, i18n.t("请先选择文档"));
        askPerson(organisation, person, "cabora/kelvo_forwardDocumentsToKelvo", {}, purpose);
      }
      return undefined;
    }
    case "discuss": {
      const purpose = { kind: "discuss", document: docId, at } as const;
      const asked = { ...point, from: "", docId, title: i18n.t("发起讨论") };
      askPerson(organisation, person, "cabora/kelvo_showForwardDialogForNotaros", asked, purpose);
      return undefined;
    }

    case "talk": {
      const document = openDocument(organisation, person, docId);
      if (!document) return undefined;
      // The button still names whoever had saved last when the page was opened.
      const { author } = versionsOf(organisation, docId).find(({ author }) => author === given("person")) ?? document;
      // Clients do nothing on this request. The next one opens the chat.
      sendOrder(organisation, person, "cabora/kelvo_openDiscussWindowWithUser", {
        ...point,
        docId,
        userId: author,
      });
      const conversationId = organisation.commit((change) => provideSingleChat(change, person, author));
      const data = { ...point, isBottomRightPosition: false, conversationId, docId };
      sendOrder(organisation, person, "cabora/kelvo_openDiscussWindow", data);
      return undefined;
    }
    case "reopen": {
      const data = { ...point, isBottomRightPosition: true, conversationId: given("conversation"), docId };
      sendOrder(organisation, person, "cabora/kelvo_openDiscussWindow", data);
      forgetHidden(organisation, person, docId, given("conversation"));
      return undefined;
    }
    case "hide":
      sendOrder(organisation, person, "cabora/kelvo_hideDiscussWindow", { docId });
      return undefined;
    case "close":
      sendOrder(organisation, person, "cabora/kelvo_closeDiscussWindow", { docId });
      forgetHidden(organisation, person, docId);
      return undefined;
    case "card":
      sendOrder(organisation, person, "cabora/kelvo_viewProfile", { ...point, vid: given("person") });
      return undefined;
    case "copied":
      sendOrder(organisation, person, "cabora/kelvo_showToast", { message: i18n.t("已复制，可粘贴到聊天中") });
      return undefined;
  }
  return { status: 400, body: "" };
}
