/**
 * The row of a document exists from the beginning of its upload until its presenter leaves the room. Its pages are
 * deleted afterwards, a few at a time.
 */
export const documentTables = `
  CREATE TABLE shared_documents (
    id TEXT PRIMARY KEY,
    room TEXT NOT NULL,
    presenter TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE document_pages (
    document TEXT NOT NULL,
    page INTEGER NOT NULL,
    picture BLOB NOT NULL,
    PRIMARY KEY (document, page)
  ) STRICT;`;
