import type { CaboraItem } from "../../../bridge/drive.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { Organisation } from "../../data/organisation.ts";
import { openDocument } from "../../drive/documents.ts";
import { documentsOf, FOLDER, itemsIn, itemWith, spacesOf } from "../../drive/records.ts";
import { levelAt, mayLook } from "../../drive/rights.ts";
import { html, type Markup } from "../html.ts";
import { forPeople, page } from "../visit.ts";

/** Takes the place of the drive's own program. */
export const driveSite = forPeople((visit, visitor) => {
  const { person } = visitor;
  const { address, organisation, realAddress } = visit;
  const asked = (name: string) => address.searchParams.get(name) ?? "";
  const show = (title: string, content: Markup) => page(visit, title, html`<h1>${title}</h1>${content}`, visitor);

  switch (address.pathname) {
    case "/cgi-bin/disk/index": {
      const listed = placeAt(organisation, person, asked("place")) ?? placeAt(organisation, person, asked("file"));
      if (!listed)
        return show("云盘", entries(spacesOf(organisation, person).map(({ spaceId, name }) => folder(spaceId, name))));
      const { above, name, items } = listed;
      const rows = items.map((item) => {
        if (item.fileType === FOLDER) return folder(item.fileId, item.name);
        const lastChange = html`<small>${item.updateUserName}</small>`;
        return item.docUrl
          ? html`<a href="${realAddress(item.docUrl)}"><strong>${item.name}</strong>${lastChange}</a>`
          : html`<strong>${item.name}</strong> ${lastChange}`;
      });
      return show(name, html`<p><a href="?place=${above}">返回上一级</a></p>${entries(rows)}`);
    }
    case "/cgi-bin/doc/index": {
      const documents = documentsOf(organisation, person).filter(({ docId }) =>
        mayLook(levelAt(organisation, person, docId)),
      );
      const rows = documents.map(({ docTitle, creatorName = "", url }) => {
        return html`<a href="${realAddress(url)}"><strong>${docTitle}</strong><small>${creatorName}</small></a>`;
      });
      return show("最近打开的文档", entries(rows));
    }
    case "/cgi-bin/doc/word":
    case "/cgi-bin/doc/excel": {
      const document = openDocument(organisation, person, asked("docid"));
      return document && show(document.title, html`<pre>${document.text}</pre>`);
    }
  }
});

const folder = (id: string, name: string) => html`<a href="?place=${id}"><strong>${name}</strong></a>`;

const entries = (rows: Markup[]) =>
  rows.length > 0
    ? html`<ul class="list">${rows.map((row) => html`<li>${row}</li>`)}</ul>`
    : html`<p>这里还没有内容。</p>`;

interface Listed {
  /** Nothing above a space, and what somebody was let in to alone. */
  above: string;
  name: string;
  items: CaboraItem[];
}

/** A folder with what lies in it, or a single file. Nothing for those who may not look. */
function placeAt(organisation: Organisation, person: UserId, place: string): Listed | undefined {
  if (!place || !mayLook(levelAt(organisation, person, place))) return undefined;
  const space = spacesOf(organisation, person).find(({ spaceId }) => spaceId === place);
  if (space) return { above: "", name: space.name, items: itemsIn(organisation, place) };
  const item = itemWith(organisation, place);
  if (!item) return undefined;
  const above = mayLook(levelAt(organisation, person, item.fatherId)) ? item.fatherId : "";
  return { above, name: item.name, items: item.fileType === FOLDER ? itemsIn(organisation, place) : [item] };
}
