/*
 * Brings a file from its path on this machine into the organisation's database as one picture for
 * each page: upload, download into a working folder, conversion, storage. The variable `current`
 * holds the one document in work or on show. Cancelling goes through `dropOwnDocument`, whose
 * abort signal is shared by the upload, the download, the conversion and the storing of pages. The
 * row in `shared_documents` has to be there before the slow steps, because `isWanted` reads it and
 * the timer in `makeDocument` drops whatever is no longer wanted.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readdir, readFile, rm, stat } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { DocumentShowError } from "../../../common/codes/call.ts";
import { placeIn } from "../../../fileSystem/places.ts";
import { Refusal } from "../../answers.ts";
import type { Context } from "../../context.ts";
import { download, upload } from "../../message/files.ts";
import { expectRemains, removeUpload } from "../../message/remains.ts";
import type { PresentedDocument } from "../presentation.ts";
import { tellDocumentError } from "../presenting.ts";
import type { CallRoom } from "../records.ts";
import { makePages } from "./converting.ts";
import { folderOf, isWanted, removeDocument } from "./keeping.ts";
import { pageFile } from "./pageFiles.ts";

/**
 * 209,715,200 bytes. A file of exactly this size still passes.
 */
const MOST_BYTES = 200 * 1024 * 1024;
const LOOK_EVERY_MS = 500;

interface Making {
  id: string;
  stopping: AbortController;
  /** Set when all pages have been made. */
  document?: PresentedDocument;
}

/** The document that this client is preparing or presenting. There is one at a time. */
let current: Making | undefined;

/**
 * Undefined while the pages are still being made, and again as soon as the presenter has left the
 * room.
 */
export function ownDocument({ organisation }: Pick<Context, "organisation">): PresentedDocument | undefined {
  return current && isWanted(organisation, current.id) ? current.document : undefined;
}

/** Stops presenting the own document. An upload or conversion that is still running is cancelled. */
export function dropOwnDocument({ organisation }: Pick<Context, "organisation">): void {
  if (!current) return;
  const { id, stopping } = current;
  // Cleared before the row is deleted: if the deletion throws, the work has still been aborted and
  // nothing counts as the own document.
  current = undefined;
  stopping.abort();
  removeDocument(organisation, id);
}

/** Prepares a document for presentation. Only this client hears of progress and errors, the others when it is ready. */
export async function makeDocument(context: Context, room: CallRoom, file: string): Promise<void> {
  const { organisation, me, push, log } = context;
  const making: Making = { id: randomUUID(), stopping: new AbortController() };
  const { signal } = making.stopping;
  // Notices within half a second that the presenter has left. The comparison with `current` keeps
  // the timer of an older document from dropping its successor.
  const watch = setInterval(() => {
    if (current === making && !isWanted(organisation, making.id)) dropOwnDocument(context);
  }, LOOK_EVERY_MS);

  // `removeOldFiles` strips this ending to get the id, so the folder stays as long as the document
  // is wanted.
  const folder = placeIn(folderOf(context), `${making.id}.making`);
  try {
    dropOwnDocument(context);
    current = making;
    organisation.commit((change) => {
      change.run`INSERT INTO shared_documents (id, room, presenter) VALUES (${making.id}, ${room.id}, ${me})`;
    });
    const pages = join(folder, "pages");
    await mkdir(pages, { recursive: true });
    // `readDocument` compares endings in lower case: `Plan.PDF` becomes `document.pdf`, and would
    // otherwise go to the office program.
    const source = placeIn(folder, `document${extname(file).toLowerCase()}`);
    await bring(context, file, source, signal);
    push({ eventName: "voip/docShareUploadFinish", eventData: {} });
    await makePages(source, pages, signal);
    const pageCount = await store(context, making, pages);
    const topic = basename(file);
    making.document = { id: making.id, topic, pageCount, page: 0 };
    push({ eventName: "voip/docShareConvertFinish", eventData: { topic, pageCount } });
  } catch (error) {
    // Whoever aborted has already cleared `current` and dealt with the row, so there is no error
    // to tell.
    if (signal.aborted) return;
    const { code, message, details } = error instanceof Refusal ? error : new Refusal(DocumentShowError.notUploaded);
    log.note(3, `[engine] a document cannot be presented: ${error} ${JSON.stringify(details)}`);
    tellDocumentError(context, code, message);
    dropOwnDocument(context); // fails while the organisation is out of reach
  } finally {
    clearInterval(watch);
    await rm(folder, { recursive: true, force: true });
  }
}

/** Uploads the file and downloads it again: pages are made of what the organisation has received. */
async function bring(context: Context, file: string, target: string, signal: AbortSignal): Promise<void> {
  const { size } = await stat(file).catch(() => {
    throw new Refusal(DocumentShowError.unreadable);
  });
  if (size > MOST_BYTES) throw new Refusal(DocumentShowError.tooLarge);
  const report = ({ current, total }: { current: number; total: number }) =>
    context.push({ eventName: "voip/docShareUploadProgress", eventData: { current, total } });
  report({ current: 0, total: size });
  const uploaded = await upload(context, file, basename(file), { signal, report });
  const removed = expectRemains(context, { upload: uploaded.id });
  try {
    await download(context, uploaded, target, { signal });
  } finally {
    // Not awaited, so that neither a slow nor a failed removal holds up the pages or hides an
    // error of the download.
    removeUpload(context, uploaded.id).then(removed, (cause) =>
      context.log.note(3, `[engine] parts of ${uploaded.id} stay: ${cause}`),
    );
  }
}

/**
 * Counts files to get the number of pages: three files must be `0.jpg`, `1.jpg` and `2.jpg`. Each
 * page has its own transaction, and the signal is checked right before it. Pages stored before a
 * cancellation are left to `removeOldDocuments`.
 */
async function store({ organisation }: Context, { id, stopping }: Making, folder: string): Promise<number> {
  const pageCount = (await readdir(folder)).length;
  for (let page = 0; page < pageCount; page++) {
    const picture = await readFile(pageFile(folder, page));
    stopping.signal.throwIfAborted();
    organisation.commit((change) => {
      change.run`INSERT INTO document_pages (document, page, picture) VALUES (${id}, ${page}, ${picture})`;
    });
    organisation.settle();
  }
  return pageCount;
}
