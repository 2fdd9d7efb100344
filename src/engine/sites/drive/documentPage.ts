import type { CaboraApplyInfo } from "../../../bridge/drive.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { driveCardText } from "../../../common/driveCard.ts";
import { i18n } from "../../../common/translator.ts";
import { documentApplyInfo } from "../../drive/applications.ts";
import {
  LONGEST_TITLE,
  type OpenDocument,
  overtakerOf,
  readDocument,
  unsavedTexts,
  versionOf,
  versionsOf,
} from "../../drive/documents.ts";
import { hiddenDiscussions } from "../../drive/questions.ts";
import { DOCUMENT_TYPE } from "../../drive/records.ts";
import { mayEdit } from "../../drive/rights.ts";
import { html, type Markup } from "../html.ts";
import type { Visitor } from "../signIns.ts";
import type { Visit } from "../visit.ts";

const MOST_VERSIONS = 1000;
const EMPTY_ROWS = 3;
const COLUMNS = 4;

/** The page of a document: its text or table, in fields for people who may write. */
export function documentPage({ address, organisation }: Visit, { person }: Visitor, document: OpenDocument): Markup {
  const { id, title, type, version, author, authorName } = document;
  const canWrite = mayEdit(document.level);
  const [unsaved] = canWrite ? unsavedTexts(organisation, person, id) : [];
  const earlier = Number(address.searchParams.get("version"));
  if (earlier && (earlier !== version || unsaved)) {
    const old = versionOf(organisation, id, earlier);
    const back = html`<p><a href="?docid=${id}&scode=${document.shareCode}">${i18n.t("返回当前版本")}</a></p>`;
    return html`<h1>${title}</h1>${back}
${old && html`<p class="note">${i18n.t("{a} 保存于 {b}", { a: old.authorName, b: timeOf(old.saved) })}</p>${plain(old.text)}`}`;
  }

  const button = (what: string, label: string, more: Markup = html``) =>
    html`<button type="button" class="second" data-do="${what}" data-document="${id}" ${more}>${label}</button> `;
  const card = driveCardText({ documents: [id], files: [] });
  const { text, readAs } = unsaved ?? { text: document.text, readAs: version };
  // Browsers would restore the text of an earlier visit, which people would take for the newest one.
  const name = canWrite
    ? html`<input id="title" value="${title}" maxlength="${LONGEST_TITLE}" autocomplete="off" aria-label="${i18n.t("标题")}">`
    : title;
  // A form of this method sends nothing by itself. Whoever saves before the script is there would lose the page.
  return html`<h1 draggable="true" data-card="${card}">${name}</h1>
<p id="saved" class="note">${lastSaved(document)}</p>
<nav>${button("send", i18n.t("发送到聊天"))}${button("mention", i18n.t("提醒同事"))}${button("discuss", i18n.t("发起讨论"))}
${author === person ? "" : button("talk", i18n.t("和{a}讨论", { a: authorName }), html`data-person="${author}"`)}${button("hide", i18n.t("收起讨论"))}${button("close", i18n.t("结束讨论"))}
<button type="button" class="second" data-do="copied" data-card="${card}">${i18n.t("复制")}</button></nav>
<p id="discussions">${discussionsOf({ organisation }, person, id)}</p>
<form id="document" method="dialog" autocomplete="off" data-id="${id}" data-version="${readAs}" data-kept="${unsaved?.mark}">
<div id="content">${contentOf(type, text, canWrite)}</div>
<div class="bar">${canWrite ? html`<button>${i18n.t("保存")}</button>` : ""}
<p id="notice" role="status">${unsaved && restored(readAs < version)}</p></div>
</form>
${canWrite ? "" : html`${unsavedPart({ organisation }, person, id)}${writingPart(organisation, person, document)}`}
<div id="versions">${earlierVersions({ organisation }, document, unsaved ? 0 : 1)}</div>`;
}

/** What an open page shows anew after a saving: who has saved the document, and the earlier versions. */
export const savedParts = (visit: Pick<Visit, "organisation">, document: OpenDocument, shown: 0 | 1 = 1) => ({
  saved: lastSaved(document).text,
  versions: earlierVersions(visit, document, shown).text,
});

/** What is new for an open page that shows an older version. */
export function newerThan(shown: number, { organisation }: Pick<Visit, "organisation">, person: UserId, id: string) {
  const document = readDocument(organisation, person, id);
  if (!document) return undefined;
  const { version, type, text, level } = document;
  const content = contentOf(type, text, mayEdit(level)).text;
  const overtaker = overtakerOf(organisation, id, shown);
  return { version, parts: { ...savedParts({ organisation }, document), content }, overtaker };
}

/** What an open page shows once its writer comes back from another page of the document. */
export function writtenElsewhere({ organisation }: Pick<Visit, "organisation">, person: UserId, id: string) {
  const document = readDocument(organisation, person, id);
  if (!document) return undefined;
  const [unsaved] = unsavedTexts(organisation, person, id);
  const { version, type } = document;
  const { text, readAs, mark } = unsaved ?? { text: document.text, readAs: version, mark: "" };
  const parts = {
    ...savedParts({ organisation }, document, unsaved ? 0 : 1),
    content: contentOf(type, text, true).text,
    notice: unsaved ? restored(readAs < version).text : "",
  };
  return { version: readAs, parts, kept: mark };
}

/** Who has saved the document last, and when. */
const lastSaved = ({ author, authorName, saved, level }: OpenDocument) =>
  html`${i18n.t("最后保存：")}<button type="button" class="link" data-do="card" data-person="${author}">${authorName}</button>
  ${timeOf(saved)}${mayEdit(level) ? "" : html` · ${i18n.t("只读")}`}`;

/** Leads to the versions of the document, without as many of the newest as the page shows itself. */
function earlierVersions({ organisation }: Pick<Visit, "organisation">, document: OpenDocument, shown: 0 | 1) {
  const { id, shareCode } = document;
  const versions = versionsOf(organisation, id).slice(shown, MOST_VERSIONS);
  if (versions.length === 0) return html``;
  return html`<details><summary>${i18n.t("历史版本")}</summary><ul>${versions.map(
    ({ version, saved, authorName }) =>
      html`<li><a href="?docid=${id}&scode=${shareCode}&version=${version}">${timeOf(saved)}</a> ${authorName}</li>`,
  )}</ul></details>`;
}

const restored = (isOvertaken: boolean) =>
  html`${i18n.t("已恢复上次没有保存的内容。")}${
    isOvertaken ? i18n.t("此后保存的版本可在历史版本中查看。") : ""
  } <button type="button" class="link" data-do="forget">${i18n.t("放弃")}</button>`;

/** Chats about this document whose window was minimised. */
export const discussionsOf = ({ organisation }: Pick<Visit, "organisation">, person: Visitor["person"], id: string) =>
  html`${hiddenDiscussions(organisation, person, id).map(
    ({ conversationId, name }) =>
      html`<button type="button" class="second" data-do="reopen" data-conversation="${conversationId}">${i18n.t("讨论：{a}", { a: name })}</button> `,
  )}`;

/** Shows unsaved text to its writer, also after they have lost the right to write. */
export function unsavedPart({ organisation }: Pick<Visit, "organisation">, person: Visitor["person"], id: string) {
  const texts = unsavedTexts(organisation, person, id).map(({ text }) => plain(text));
  return texts.length > 0 ? html`<h2>${i18n.t("你未保存的内容")}</h2>${texts}` : undefined;
}

/** The page for people without access. They can ask for it there. */
export function askingPage({ address, organisation }: Visit, { person }: Visitor): Markup {
  const [id, shareCode] = ["docid", "scode"].map((name) => address.searchParams.get(name) ?? "") as [string, string];
  const { applyInitInfo: first, applyTipInfo: second } = documentApplyInfo(organisation, person, { id, shareCode });
  if (!first.title) return html`<h1>${second.navTitle}</h1><p>${second.applyTips}</p><p>${second.applyDesc}</p>`;
  return html`<h1>${first.title}</h1><p>${first.description}</p>${askingForm(first)}
<p id="notice" role="status"></p>`;
}

const askingForm = ({ applyReason, btnText }: CaboraApplyInfo["applyInitInfo"]) => html`
<form id="asking"><label>${i18n.t("申请理由")}<textarea name="reason" maxlength="200">${applyReason}</textarea></label>
<button>${btnText}</button></form>`;

/** Lets readers of a document ask for the right to write. */
function writingPart(organisation: Visit["organisation"], person: Visitor["person"], document: OpenDocument): Markup {
  const { applyInitInfo: first, applyTipInfo: second } = documentApplyInfo(organisation, person, document);
  if (!first.title) return html`<p>${second.applyTips}</p>`;
  return html`<details><summary>${first.btnText}</summary>${askingForm(first)}</details>`;
}

/** Browsers ignore a line break directly after the opening tag, so one is added. */
const plain = (text: string) => html`<pre>\n${text}</pre>`;

const contentOf = (type: number, text: string, canWrite: boolean) =>
  type === DOCUMENT_TYPE.sheet ? sheet(text, canWrite) : letter(text, canWrite);

const letter = (text: string, canWrite: boolean) =>
  canWrite ? html`<textarea name="text" aria-label="${i18n.t("正文")}" rows="16">\n${text}</textarea>` : plain(text);

/** Draws a table. It is stored as lines with tabs between the fields. */
function sheet(text: string, canWrite: boolean): Markup {
  const written = text ? text.split("\n").map((line) => line.split("\t")) : [];
  const width = Math.max(COLUMNS, ...written.map((row) => row.length + (canWrite ? 1 : 0)));
  const rows = canWrite ? [...written, ...Array.from({ length: EMPTY_ROWS }, (): string[] => [])] : written;
  const cell = (value = "", row = 0, column = 0) =>
    canWrite
      ? html`<td><input value="${value}" aria-label="${i18n.t("第{a}行第{b}列", { a: row + 1, b: column + 1 })}"></td>`
      : html`<td>${value}</td>`;
  return html`<table class="sheet">${rows.map(
    (row, at) => html`<tr>${Array.from({ length: width }, (_, column) => cell(row[column], at, column))}</tr>`,
  )}</table>`;
}

/** Day and time apart: together, some languages write the day in digits, which others read as the month. */
function timeOf(seconds: number): string {
  const [time, language] = [new Date(seconds * 1000), i18n.locale.replace("_", "-")];
  const day = time.toLocaleDateString(language, { dateStyle: "medium" });
  return `${day} ${time.toLocaleTimeString(language, { timeStyle: "short", hourCycle: "h23" })}`;
}
