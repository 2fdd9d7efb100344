import { documentWith } from "../../drive/documents.ts";
import { levelAt, mayLook } from "../../drive/rights.ts";
import { html } from "../html.ts";
import { forPeople, page } from "../visit.ts";

/** Takes the place of the drive's own program. */
export const driveSite = forPeople((visit, visitor) => {
  const { address, organisation } = visit;
  const document = documentWith(organisation, address.searchParams.get("docid") ?? "");
  if (!document || !mayLook(levelAt(organisation, visitor.person, document.id))) return undefined;
  const { text } = organisation.row<{ text: string }>`
    SELECT text FROM document_versions WHERE document = ${document.id} AND version = ${document.version}`!;
  return page(visit, document.title, html`<h1>${document.title}</h1><pre>${text}</pre>`, visitor);
});
