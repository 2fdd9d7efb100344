import { openDocument } from "../../drive/documents.ts";
import { html } from "../html.ts";
import { forPeople, page } from "../visit.ts";

/** Takes the place of the drive's own program. */
export const driveSite = forPeople((visit, visitor) => {
  const { address, organisation } = visit;
  const document = openDocument(organisation, visitor.person, address.searchParams.get("docid") ?? "");
  return document && page(visit, document.title, html`<h1>${document.title}</h1><pre>${document.text}</pre>`, visitor);
});
