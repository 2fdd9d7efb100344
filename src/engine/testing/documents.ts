import type { UserId } from "../../bridge/ids.ts";
import type { Organisation } from "../data/organisation.ts";
import { saveDocument as save } from "../drive/documents.ts";

/** Saves a document from a page in which nothing else was written. */
export const saveDocument = (
  organisation: Organisation,
  person: UserId,
  id: string,
  written: { text: string; readAs: number },
) => save(organisation, person, id, written, { page: "", step: 0, from: "" });
