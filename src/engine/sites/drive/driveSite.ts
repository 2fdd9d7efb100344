import { hash } from "node:crypto";
import type { CaboraAuth, CaboraItem } from "../../../bridge/drive.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { driveCardText } from "../../../common/driveCard.ts";
import { i18n } from "../../../common/translator.ts";
import { Refusal } from "../../answers.ts";
import type { Organisation } from "../../data/organisation.ts";
import { documentWith, markNow, openDocument } from "../../drive/documents.ts";
import { documentsOf, FOLDER, itemsIn, itemWith, markOf, spacesOf } from "../../drive/records.ts";
import { LEVEL, levelAt, mayDownload, mayEdit, mayLook } from "../../drive/rights.ts";
import { isDriveSwitchedOn } from "../../drive/state.ts";
import { freshPath } from "../addresses.ts";
import { html, type Markup } from "../html.ts";
import { proofData } from "../pageProofs.ts";
import { forPeople, goTo, page, type Visit } from "../visit.ts";
import { askingPage, discussionsOf, documentPage, newerThan, unsavedPart, writtenElsewhere } from "./documentPage.ts";
import { fileReply } from "./fileReply.ts";
import { answerForm, SWITCHED_OFF } from "./requests.ts";

/** A bar with buttons that stays visible above a long list. */
const bar = (button: Markup = html``) => html`<div class="bar">${button}<p id="notice" role="status"></p></div>`;

/** Texts for the script of these pages. */
const said = () => ({
  "没有成功，请重试。": i18n.t("没有成功，请重试。"),
  复制失败: i18n.t("复制失败"),
  "删除“{a}”？": i18n.t("删除“{a}”？"),
  "放弃没有保存的内容？": i18n.t("放弃没有保存的内容？"),
  "第{a}行第{b}列": i18n.t("第{a}行第{b}列"),
  "正在保存…": i18n.t("正在保存…"),
  "、": i18n.t("、"),
  "已保存。{a}刚才保存的内容没有丢失，可在历史版本中查看。": i18n.t(
    "已保存。{a}刚才保存的内容没有丢失，可在历史版本中查看。",
  ),
  已保存: i18n.t("已保存"),
  "{a}保存时没有看到这里原来的内容。它没有丢失，可在历史版本中查看。": i18n.t(
    "{a}保存时没有看到这里原来的内容。它没有丢失，可在历史版本中查看。",
  ),
});

/** The pages of the drive: folders, files and documents. */
export const driveSite = forPeople((visit, visitor) => {
  const { person } = visitor;
  const { address, form, organisation, realAddress } = visit;
  if (form) return answerForm(visit, person, form);
  const asked = (name: string) => address.searchParams.get(name) ?? "";
  const access = accessTo(visit, person);
  const listedThere = () =>
    placeAt(organisation, person, asked("place")) ?? placeAt(organisation, person, asked("file"));
  /** What an open page lists that asks for news. Only that of the latest documents names no place. */
  function entriesThere(): Entries | undefined {
    const listed = listedThere();
    if (listed) return inFolder(visit, listed);
    return asked("place") || asked("file") ? undefined : latest(visit, person);
  }
  if (address.pathname === "/cgi-bin/disk/state") {
    const discussions = discussionsOf(visit, person, asked("docid")).text;
    const document = access === "write" || access === "read" ? documentWith(organisation, asked("docid")) : undefined;
    // Its text may be long, and each open page asks every two seconds: so it is only read when there is a newer one.
    const isOld = document && asked("has") && document.version > Number(asked("has"));
    const newer = isOld ? newerThan(Number(asked("has")), visit, person, document.id) : undefined;
    const isBack = access === "write" && address.searchParams.has("kept");
    const hasWritten = isBack && markNow(organisation, person, asked("docid"), asked("kept")) !== asked("kept");
    const written = hasWritten ? writtenElsewhere(visit, person, asked("docid")) : undefined;
    const listed = asked("seen") ? entriesThere() : undefined;
    const entries = listed && listed.mark !== asked("seen") ? followed(listed).text : undefined;
    const state = { access, discussions, name: document?.title, newer, written, entries };
    return { headers: { "Content-Type": "application/json" }, body: JSON.stringify(state) };
  }

  const words = JSON.stringify(said());
  const script = html`<script type="module" src="${freshPath("/scripts/drive.js")}" data-access="${access}" data-words="${words}" ${proofData(visit, visitor)}></script>`;
  // For whoever keeps or forwards the page. What stands in a document is only for those who may open it.
  const about = html`<meta name="description" content="${i18n.t(asked("docid") ? "在线文档" : "云盘")}">`;
  const whole = (title: string, content: Markup) => page(visit, title, html`${about}${content}${script}`, visitor);
  const show = (title: string, content: Markup) => whole(title, html`<h1>${title}</h1>${content}`);
  const unsaved = unsavedPart(visit, person, asked("docid"));
  if (!isDriveSwitchedOn(organisation)) {
    return show(i18n.t(SWITCHED_OFF), html`<p>${i18n.t("内容都还在，恢复使用后会重新显示。")}</p>${unsaved}`);
  }

  switch (address.pathname) {
    case "/":
      return goTo("/cgi-bin/disk/index");
    case "/cgi-bin/disk/index": {
      const listed = listedThere();
      const item = listed ? undefined : itemWith(organisation, asked("file"));
      // Whoever a document was shared with may not see the folder that lists it.
      if (item?.docId && mayLook(levelAt(organisation, person, item.docId))) return goTo(realAddress(item.docUrl));
      if (!listed) {
        // A colleague has sent the address, or the folder is gone.
        const isMissed = asked("place") || asked("file");
        const missed = isMissed ? html`<p role="status">${i18n.t("要打开的内容已被删除，或没有访问权限")}</p>` : "";
        const spaces = spacesOf(organisation, person).map(({ spaceId, name }) => folder(spaceId, name));
        return show(i18n.t("云盘"), html`${missed}${list(spaces)}`);
      }
      const { above, name, level } = listed;
      const back = html`<p><a href="?place=${above}">${i18n.t("返回上一级")}</a></p>`;
      return show(name, html`${back}${levels(level)}${followed(inFolder(visit, listed))}${bar()}`);
    }
    case "/cgi-bin/disk/file":
      return fileReply(visit, visitor, asked("id"));
    case "/cgi-bin/doc/index": {
      const send = bar(html`<button type="button" data-do="send">${i18n.t("发送到聊天")}</button>`);
      return show(i18n.t("最近打开的文档"), html`${followed(latest(visit, person))}${send}`);
    }
    case "/cgi-bin/doc/word":
    case "/cgi-bin/doc/excel": {
      const document = openDocument(organisation, person, asked("docid"));
      if (document) return whole(document.title, documentPage(visit, visitor, document));
      try {
        return whole(i18n.t("申请权限"), html`${askingPage(visit, visitor)}${unsaved}`);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        // The document was deleted, or never existed.
        return unsaved && show(i18n.t("文档已被删除"), unsaved);
      }
    }
  }
});

/** What this person may do, as one word. Open pages ask for it regularly and load again when it has changed. */
function accessTo({ address, organisation }: Visit, person: UserId): string {
  if (!isDriveSwitchedOn(organisation)) return "off";
  const [id, ...places] = ["docid", "place", "file"].map((name) => address.searchParams.get(name) ?? "") as [string];
  if (!id) return String(places.map((place) => levelAt(organisation, person, place)).find(mayLook) ?? "");
  const level = documentWith(organisation, id) ? levelAt(organisation, person, id) : LEVEL.none;
  return mayEdit(level) ? "write" : mayLook(level) ? "read" : "";
}

function entry(item: CaboraItem, level: CaboraAuth, realAddress: (url: string) => string): Markup {
  if (item.fileType === FOLDER) return folder(item.fileId, item.name);
  const name = html`<strong>${item.name}</strong><small>${item.updateUserName}</small>`;
  if (item.docUrl) return html`<a href="${realAddress(item.docUrl)}">${name}</a>`;
  return mayDownload(level)
    ? html`<a href="file?id=${item.fileId}" title="${i18n.t("下载")}">${name}</a>`
    : html`<div>${name}</div>`;
}

/** Buttons for an item, by what somebody may do with it. */
function buttonsFor({ fileId, docId, name, fileType }: CaboraItem, level: CaboraAuth): Markup {
  const card = driveCardText(docId ? { documents: [docId], files: [] } : { documents: [], files: [fileId] });
  const button = (what: string, label: string, more: Markup = html``) =>
    html`<button type="button" class="second" data-do="${what}" data-place="${fileId}" data-name="${name}" ${more}>${label}</button>`;
  return html`${fileType === FOLDER ? "" : button("copied", i18n.t("复制"), html`data-card="${card}"`)}
${level === LEVEL.manage ? button("share", i18n.t("共享")) : ""}${mayEdit(level) ? button("remove", i18n.t("删除")) : ""}`;
}

const levels = (level: CaboraAuth) =>
  level === LEVEL.manage
    ? html`<p><label>${i18n.t("共享时给予")} <select id="level"><option value="${LEVEL.look}">${i18n.t("可查看")}</option>
<option value="${LEVEL.download}">${i18n.t("可下载")}</option><option value="${LEVEL.edit}">${i18n.t("可编辑")}</option>
<option value="${LEVEL.manage}">${i18n.t("可管理")}</option></select></label></p>`
    : html``;

const folder = (id: string, name: string) => html`<a href="?place=${id}"><strong>${name}</strong></a>`;

function list(rows: Markup[], more?: Markup): Markup {
  const shown = rows.length > 0 ? rows : [html`${i18n.t("这里还没有内容。")}`];
  return html`<ul class="list acting" ${more}>${shown.map((row) => html`<li>${row}</li>`)}</ul>`;
}

/** Entries that open pages keep up to date. */
interface Entries {
  /** Changes with them. */
  mark: string;
  rows(): Markup[];
}

const followed = ({ mark, rows }: Entries) => list(rows(), html`id="entries" data-seen="${mark}"`);

const inFolder = ({ organisation, realAddress }: Visit, { place, items, level }: Listed): Entries => ({
  mark: markOf(organisation, place),
  rows: () => items().map((item) => html`${entry(item, level, realAddress)}${buttonsFor(item, level)}`),
});

/** The documents that this person has opened last. */
function latest({ organisation, realAddress }: Visit, person: UserId): Entries {
  const documents = documentsOf(organisation, person);
  return {
    mark: hash("sha256", JSON.stringify(documents.map(({ docId, docTitle }) => [docId, docTitle]))),
    rows: () =>
      documents
        .filter(({ docId }) => mayLook(levelAt(organisation, person, docId)))
        .map(({ docId, docTitle, creatorName = "", url }) => {
          // Whoever comes back finds another order. Browsers would tick the same places in it.
          const box = html`<input type="checkbox" name="document" value="${docId}" autocomplete="off" aria-label="${i18n.t("选择{a}", { a: docTitle })}">`;
          return html`${box}<a href="${realAddress(url)}"><strong>${docTitle}</strong><small>${creatorName}</small></a>`;
        }),
  };
}

interface Listed {
  place: string;
  /** Empty for a space, and for an item whose folder this person may not see. */
  above: string;
  name: string;
  /** Thousands take long to read. */
  items(): CaboraItem[];
  level: CaboraAuth;
}

/** A folder with its items, or a single file. Undefined for people without access. */
function placeAt(organisation: Organisation, person: UserId, place: string): Listed | undefined {
  const level = place ? levelAt(organisation, person, place) : LEVEL.none;
  if (!mayLook(level)) return undefined;
  const inside = () => itemsIn(organisation, place);
  const space = spacesOf(organisation, person).find(({ spaceId }) => spaceId === place);
  if (space) return { place, above: "", name: space.name, items: inside, level };
  const item = itemWith(organisation, place);
  if (!item) return undefined;
  const above = mayLook(levelAt(organisation, person, item.fatherId)) ? item.fatherId : "";
  return { place, above, name: item.name, items: item.fileType === FOLDER ? inside : () => [item], level };
}
