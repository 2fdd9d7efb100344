/**
 * A document is there as long as whoever presents it is in the room, from the upload on. Its pages go after it, a few at
 * a time.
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
