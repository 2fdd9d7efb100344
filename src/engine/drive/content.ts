import type { DriveContentCommands } from "../../bridge/commands/drive.ts";
import { AnswerWithFields } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { documentsOf, itemsIn, spacesOf } from "./records.ts";
import { CAPACITY, folderFor, levelAt, mayEdit, mayLook, ownSpaceOf } from "./rights.ts";

type ReadingCommand = "cabora/fetchSpaces" | "cabora/fetchDirectory" | "cabora/fetchNotaroList" | "cabora/searchNotaro";

export const reading: Handlers<Pick<DriveContentCommands, ReadingCommand>> = {
  "cabora/fetchSpaces": (_, context) => {
    const { organisation, me } = context;
    const { all, own } = organisation.row<{ all: number; own: number }>`
      SELECT coalesce(sum(size), 0) AS "all", coalesce(sum(size) FILTER (WHERE space = ${ownSpaceOf(me)}), 0) AS own
      FROM drive_items`!;
    return new AnswerWithFields(
      {
        items: spacesOf(organisation, me),
        notaroDefaultStoreId: documentFolder(context),
        corpUseCapacity: all,
        corpMaxCapacity: CAPACITY.organisation,
        member_use_capacity: own,
        member_max_capacity: CAPACITY.space,
      },
      undefined,
    );
  },

  "cabora/fetchDirectory": ({ directoryId }, context) => {
    const { organisation, me } = context;
    folderFor(organisation, me, directoryId, mayLook);
    const items = itemsIn(organisation, directoryId);
    return new AnswerWithFields({ items, notaroDefaultStoreId: documentFolder(context), message: "" }, undefined);
  },

  "cabora/fetchNotaroList": (_, context) => new AnswerWithFields({ docItems: listedDocuments(context) }, undefined),
  "cabora/searchNotaro": ({ key }, context) =>
    new AnswerWithFields({ docItems: listedDocuments(context, key.trim()) }, undefined),
};

const listedDocuments = ({ organisation, me }: Context, key = "") =>
  documentsOf(organisation, me, { key }).filter(({ docId }) => mayLook(levelAt(organisation, me, docId)));

/** The folder in which this person's new documents are created. */
export function documentFolder({ organisation, me }: Context): string {
  const chosen = organisation.row<{ folder: string }>`SELECT folder FROM document_folders WHERE person = ${me}`;
  // The chosen folder may have been deleted, or the person may have lost the right to write there.
  return chosen && mayEdit(levelAt(organisation, me, chosen.folder)) ? chosen.folder : ownSpaceOf(me);
}
