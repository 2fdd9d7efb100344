import { randomUUID } from "node:crypto";
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { CaboraApplyInfo, CaboraAuth } from "../../bridge/drive.ts";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { AccessReplyContent, TaskCardContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change, Organisation } from "../data/organisation.ts";
import type { Post } from "../message/posting.ts";
import { lineFor } from "../message/wording.ts";
import { sayAsApp } from "../workbench/speaking.ts";
import { documentWith } from "./documents.ts";
import { driveFile } from "./files.ts";
import { documentAddress } from "./records.ts";
import { grant, isHigher, LEVEL, levelAt, mayDownload, mayEdit, mayLook } from "./rights.ts";

type ApplyingCommand = "cabora/caboraFileApplyInfo" | "cabora/sendFileApplyPermission" | "cabora/notaroShare";

/** The texts of a card, by the path of the field in which they stand. */
type Wording = NonNullable<Post["wording"]>;

/** A file or document to which somebody asks for access. */
interface Wanted {
  place: string;
  name: string;
  /** The document's address. Empty for files. */
  address: string;
  size: number;
}

const LEVELS: Record<"file" | "document", [level: CaboraAuth, text: string][]> = {
  file: [
    [LEVEL.download, "可下载"],
    [LEVEL.edit, "可编辑"],
  ],
  document: [
    [LEVEL.look, "可查看"],
    [LEVEL.edit, "可编辑"],
  ],
};
const REFUSE = "reject";
const APPROVE = "approve";

/** Asking for access to a file or document. Its owner decides on a card in their messages. */
export const applying: Handlers<Pick<DriveCommands, ApplyingCommand>> = {
  "cabora/caboraFileApplyInfo": ({ storeId }, { organisation, me }) =>
    applyInfo(organisation, me, fileAt(organisation, storeId)),

  "cabora/sendFileApplyPermission": ({ storeId, reason }, { organisation, me }) => {
    organisation.commit((change) => apply(change, me, fileAt(change, storeId), reason));
    return applyInfo(organisation, me, fileAt(organisation, storeId));
  },

  "cabora/notaroShare": ({ msgId, taskId, buttonKey }, { organisation, me }) => {
    organisation.commit((change) => decide(change, me, { message: msgId, id: taskId }, buttonKey));
    return new AnswerWithFields({ message: "" }, undefined);
  },
};

interface Asked {
  id: string;
  /** From the document's address, so that nobody can ask for documents by guessing ids. */
  shareCode: string;
}

/** For the pages of people who may not read or not write the document. */
export function documentApplyInfo(organisation: Reader, person: UserId, asked: Asked): CaboraApplyInfo {
  return applyInfo(organisation, person, documentAt(organisation, asked));
}

export function askForDocument(organisation: Organisation, person: UserId, asked: Asked, reason: string): void {
  organisation.commit((change) => apply(change, person, documentAt(change, asked), reason));
}

function fileAt(organisation: Reader, id: string): Wanted {
  const file = driveFile(organisation, id);
  if (!file) throw new Refusal(FAILED, i18n.t("Cabora文件已被所有者删除"));
  return { place: id, name: file.name, address: "", size: file.size };
}

function documentAt(organisation: Reader, asked: Partial<Asked> & Pick<Asked, "id">): Wanted {
  const document = documentWith(organisation, asked.id);
  const { id = "", type = 0, title = "", shareCode } = document ?? {};
  if (!shareCode || (asked.shareCode ?? shareCode) !== shareCode) throw new Refusal(FAILED, i18n.t("文档已被删除"));
  return { place: id, name: title, address: documentAddress(id, type, shareCode), size: 0 };
}

/**
 * Whether somebody has asked already and waits for a decision. It counts only while the owner who was asked can still
 * decide: not after they have left, or the document has passed to somebody else.
 */
function hasApplied(organisation: Reader, person: UserId, place: string): boolean {
  const asked = organisation.row<{ owner: UserId }>`
    SELECT owner FROM drive_applications JOIN people ON people.id = owner AND status = 'member'
    WHERE place = ${place} AND applicant = ${person} AND is_open`;
  return asked !== undefined && levelAt(organisation, asked.owner, place) === LEVEL.manage;
}

/** Empty for people who have access already. */
function applyInfo(organisation: Reader, person: UserId, wanted: Wanted): CaboraApplyInfo {
  const { place } = wanted;
  const info: CaboraApplyInfo = {
    fileId: place,
    name: wanted.name,
    applyInitInfo: { iconUrl: "", title: "", description: "", btnText: "", applyReason: "" },
    applyTipInfo: { navTitle: "", iconUrl: "", applyTips: "", applyDesc: "" },
  };
  if (hasAll(organisation, person, wanted)) return info;
  if (hasApplied(organisation, person, place)) {
    info.applyTipInfo.navTitle = i18n.t("申请权限");
    info.applyTipInfo.applyTips = i18n.t("申请已发送");
    info.applyTipInfo.applyDesc = i18n.t("所有者同意后，你会收到通知");
  } else {
    const isReader = wanted.address !== "" && mayLook(levelAt(organisation, person, place));
    info.applyInitInfo.title = isReader ? i18n.t("没有编辑权限") : i18n.t("没有访问权限");
    info.applyInitInfo.description = wanted.name;
    info.applyInitInfo.btnText = i18n.t("申请权限");
    info.applyInitInfo.applyReason = i18n.t("工作需要，申请访问此文件");
  }
  return info;
}

/** Whether there is nothing left for which this person could ask. */
const hasAll = (organisation: Reader, person: UserId, { place, address }: Wanted): boolean =>
  (address ? mayEdit : mayDownload)(levelAt(organisation, person, place));

/** Asks the owner for access, once for each person and place until the owner has decided. */
function apply(change: Change, applicant: UserId, wanted: Wanted, reason: string): void {
  const { place } = wanted;
  if (hasAll(change, applicant, wanted) || hasApplied(change, applicant, place)) return;
  const owner = ownerOf(change, place);
  change.run`UPDATE drive_applications SET is_open = 0 WHERE place = ${place} AND applicant = ${applicant} AND is_open`;
  const id = randomUUID();
  const { name, avatar } = personWith(change, applicant);
  const levels = levelsAbove(wanted, levelAt(change, applicant, place));
  const content: TaskCardContent = {
    contentType: wanted.address ? ContentType.kDocPermissionApplyCard : ContentType.kDiskPermissionApplyCard,
    taskId: id,
    vid: applicant,
    imageUrl: avatar,
    title: name,
    description: `申请访问“${wanted.name}”`,
    reason,
    approveText: "允许",
    menus: levels.map(([level, text]) => ({ key: String(level), text })),
    buttons: [
      { name: "拒绝", key: REFUSE, mobile_name: "拒绝", is_reject: true },
      { name: "同意", key: APPROVE, mobile_name: "同意", is_reject: false },
    ],
    isFinish: false,
    isReject: false,
    finishInfo: "",
    extraInfo: {
      image_url: avatar,
      title: "申请访问权限",
      detailItems: [
        { key: wanted.address ? "文档" : "文件", value: wanted.name, jumpUrl: wanted.address },
        { key: "申请理由", value: reason, jumpUrl: "" },
      ],
    },
  };
  const wording: Wording = {
    title: { text: "{name}", person: applicant },
    description: { text: "申请访问“{a}”", values: { a: wanted.name } },
    approveText: { text: "允许" },
    ...Object.fromEntries(levels.map(([, text], place) => [`menus.${place}.text`, { text }])),
    ...Object.fromEntries(
      content.buttons.flatMap(({ name: text }, place) =>
        ["name", "mobile_name"].map((field) => [`buttons.${place}.${field}`, { text }]),
      ),
    ),
    "extraInfo.title": { text: "申请访问权限" },
    "extraInfo.detailItems.0.key": { text: wanted.address ? "文档" : "文件" },
    "extraInfo.detailItems.1.key": { text: "申请理由" },
  };
  const [message] = sayAsApp(change, appFor(wanted), [owner], content, wording);
  change.run`
    INSERT INTO drive_applications (id, place, applicant, owner, message, is_open)
    VALUES (${id}, ${place}, ${applicant}, ${owner}, ${message!}, 1)`;
}

/** `key` names the level or the button that was chosen. Approving without a level gives the lowest one. */
function decide(change: Change, me: UserId, asked: { id: string; message: MessageId }, key: string): void {
  const application = change.row<{ place: string; applicant: UserId; isOpen: number; menus: string }>`
    SELECT place, applicant, is_open AS isOpen, content -> '$.menus' AS menus
    FROM drive_applications JOIN messages ON messages.id = message
    WHERE drive_applications.id = ${asked.id} AND message = ${String(asked.message)} AND owner = ${me}`;
  if (!application) throw new Refusal(FAILED, i18n.t("申请不存在"));
  if (!application.isOpen) throw new Refusal(FAILED, i18n.t("此申请已处理"));
  const { place, applicant } = application;
  const wanted = /^[we]2_/.test(place) ? documentAt(change, { id: place }) : fileAt(change, place);
  if (levelAt(change, me, place) !== LEVEL.manage) throw new Refusal(FAILED, i18n.t("没有访问权限"));

  // Those on the card: the applicant may have got a right since.
  const offered: readonly { key: string }[] = JSON.parse(application.menus);
  const levels = levelsOf(wanted).filter(([level]) => offered.some((menu) => menu.key === String(level)));
  const chosen = key === APPROVE ? levels[0] : levels.find(([level]) => String(level) === key);
  if (!chosen && key !== REFUSE) throw new Refusal(FAILED, i18n.t("参数错误"));
  if (chosen) grant(change, place, applicant, chosen[0]);
  const result = chosen ? { text: "已开通{a}权限", terms: { a: chosen[1] } } : { text: "已拒绝" };
  change.run`UPDATE drive_applications SET is_open = 0 WHERE id = ${asked.id}`;
  change.run`
    UPDATE messages SET content = json_set(content, '$.isFinish', json('true'),
      '$.isReject', json(${String(!chosen)}), '$.finishInfo', ${lineFor(change, me, result, false)},
      '$.wording.finishInfo', json(${JSON.stringify(result)}))
    WHERE id = ${String(asked.message)}`;
  change.announce("messagesRewritten", { ids: [asked.message] });

  const { name } = personWith(change, me);
  const reply: AccessReplyContent = {
    contentType: wanted.address ? ContentType.kDocPermissionReplyCard : ContentType.kDiskPermissionReplyCard,
    // Cards draw the last word in a style of its own.
    row1: chosen ? `${name}同意了你的申请 ${chosen[1]}` : `${name}处理了你的申请 已拒绝`,
    row2: wanted.name,
    row3: wanted.address ? "在线文档" : "云盘文件",
    doc_url: wanted.address,
    name: wanted.address ? "" : wanted.name,
    icon_url: "",
    size: wanted.size,
    ...(wanted.address ? { cabora: { storeId: "" }, fileId: "" } : { cabora: { storeId: place }, fileId: place }),
  };
  const wording: Wording = {
    row1: chosen
      ? { text: "{name}同意了你的申请 {a}", person: me, terms: { a: chosen[1] } }
      : { text: "{name}处理了你的申请 已拒绝", person: me },
    row3: { text: reply.row3 },
  };
  sayAsApp(change, appFor(wanted), [applicant], reply, wording);
}

const levelsOf = ({ address }: Wanted) => LEVELS[address ? "document" : "file"];
const levelsAbove = (wanted: Wanted, present: CaboraAuth) =>
  levelsOf(wanted).filter(([level]) => !mayLook(present) || isHigher(level, present));
const appFor = ({ address }: Wanted) => (address ? WorkbenchAppId.notaro : WorkbenchAppId.cabora);

function personWith(organisation: Reader, id: UserId): { name: string; avatar: string } {
  return organisation.row<{ name: string; avatar: string }>`SELECT name, avatar FROM people WHERE id = ${id}`!;
}

/** Its creator, if they still manage it, else somebody else who does. */
function ownerOf(organisation: Reader, place: string): UserId {
  const candidates = organisation.rows<{ person: UserId }>`
    WITH RECURSIVE way (place, depth) AS (
      SELECT coalesce((SELECT home FROM documents WHERE id = ${place}), ${place}), 0
      UNION ALL SELECT parent, depth + 1 FROM way JOIN drive_items ON id = place
    )
    SELECT person FROM (
      SELECT creator AS person FROM way JOIN drive_items ON id = place WHERE depth = 0
      UNION ALL SELECT holder FROM way JOIN drive_rights USING (place) WHERE level = ${LEVEL.manage}
      UNION ALL SELECT substr(place, 5) FROM way WHERE place LIKE 'own.%'
    ) CROSS JOIN people ON people.id = person AND status = 'member'`;
  const owner = candidates.find(({ person }) => levelAt(organisation, person, place) === LEVEL.manage);
  if (!owner) throw new Refusal(FAILED, i18n.t("没有可以处理申请的人"));
  return owner.person;
}
