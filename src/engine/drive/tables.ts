/**
 * Everybody has a space of their own, which has no row (`ownSpaceOf`). `place` is the id of a space or of something in
 * it. Rights to a place apply to everything below it. Files are stored as those of messages are. Times are in seconds.
 */
export const driveTables = `
  CREATE TABLE drive_spaces (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    creator TEXT NOT NULL REFERENCES people,
    created INTEGER NOT NULL,
    position INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE drive_rights (
    place TEXT NOT NULL,
    /** A person, or a department with all below it. */
    holder TEXT NOT NULL,
    /** A \`CaboraAuth\`. */
    level INTEGER NOT NULL CHECK (level IN (1, 2, 3, 4)),
    given INTEGER NOT NULL DEFAULT (unixepoch()),
    PRIMARY KEY (place, holder)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX drive_rights_of_holder ON drive_rights (holder);

  CREATE TABLE drive_items (
    id TEXT PRIMARY KEY,
    space TEXT NOT NULL,
    /** A folder, or the space at its top. */
    parent TEXT NOT NULL,
    kind TEXT NOT NULL CHECK (kind IN ('folder', 'file', 'document')),
    name TEXT NOT NULL,
    size INTEGER NOT NULL DEFAULT 0,
    file TEXT NOT NULL DEFAULT '',
    document TEXT NOT NULL DEFAULT '',
    creator TEXT NOT NULL REFERENCES people,
    created INTEGER NOT NULL,
    updater TEXT NOT NULL REFERENCES people,
    updated INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX drive_items_in ON drive_items (parent, kind, name);
  CREATE INDEX drive_items_of_space ON drive_items (space);
  CREATE INDEX drive_items_of_document ON drive_items (document) WHERE document <> '';

  CREATE TABLE documents (
    id TEXT PRIMARY KEY,
    /** 0 text, 1 sheet. */
    type INTEGER NOT NULL,
    title TEXT NOT NULL,
    creator TEXT NOT NULL REFERENCES people,
    /** Where it was made: rights there hold for it, wherever else it is listed. It is gone when that is. */
    home TEXT NOT NULL,
    /** Stands in its address. Whoever has it may ask for the document, and nothing more. */
    share_code TEXT NOT NULL,
    /** Of its last version. */
    version INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;

  CREATE VIEW listed_drive_items AS
    SELECT drive_items.id, space, parent, kind, coalesce(title, drive_items.name) AS name, size, file, document,
      documents.type AS documentType, share_code AS shareCode, created, updated,
      drive_items.creator, creators.name AS creatorName, updater, updaters.name AS updaterName
    FROM drive_items JOIN people AS creators ON creators.id = drive_items.creator
    JOIN people AS updaters ON updaters.id = updater
    LEFT JOIN documents ON documents.id = document;

  CREATE TABLE document_versions (
    document TEXT NOT NULL REFERENCES documents,
    version INTEGER NOT NULL,
    /** Of a sheet: rows as lines, with tabs between the fields. */
    text TEXT NOT NULL,
    author TEXT NOT NULL REFERENCES people,
    saved INTEGER NOT NULL,
    PRIMARY KEY (document, version)
  ) STRICT;

  /** Not only for the list of those opened last: whoever has no row here can keep no unsaved text of the document. */
  CREATE TABLE document_visits (
    person TEXT NOT NULL REFERENCES people,
    document TEXT NOT NULL REFERENCES documents,
    opened INTEGER NOT NULL,
    PRIMARY KEY (person, document)
  ) STRICT, WITHOUT ROWID;

  /** Where somebody wants new documents, when not at the top of their own space. */
  CREATE TABLE document_folders (
    person TEXT PRIMARY KEY REFERENCES people,
    folder TEXT NOT NULL,
    path TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE drive_applications (
    id TEXT PRIMARY KEY,
    /** A file or folder, or a document. */
    place TEXT NOT NULL,
    applicant TEXT NOT NULL REFERENCES people,
    /** Who decides. */
    owner TEXT NOT NULL REFERENCES people,
    message TEXT NOT NULL,
    is_open INTEGER NOT NULL DEFAULT 1
  ) STRICT;
  CREATE UNIQUE INDEX open_drive_applications ON drive_applications (place, applicant) WHERE is_open;

  /** What the drive's pages have asked people, until they have answered. */
  CREATE TABLE drive_questions (
    id TEXT PRIMARY KEY,
    person TEXT NOT NULL REFERENCES people,
    question TEXT NOT NULL,
    /** JSON. */
    purpose TEXT NOT NULL,
    asked INTEGER NOT NULL DEFAULT (unixepoch())
  ) STRICT, WITHOUT ROWID;

  /** Talks about documents whose window somebody has minimised. */
  CREATE TABLE hidden_discussions (
    person TEXT NOT NULL REFERENCES people,
    document TEXT NOT NULL,
    conversation TEXT NOT NULL,
    name TEXT NOT NULL,
    PRIMARY KEY (person, document, conversation)
  ) STRICT, WITHOUT ROWID;`;

/** The version that the writer had read. Unknown for those saved before this was noted. */
export const basedOnColumn = "ALTER TABLE document_versions ADD COLUMN based_on INTEGER";

/** Unsaved text, one for each person and document. */
export const unsavedTextTable = `
  CREATE TABLE unsaved_texts (
    person TEXT NOT NULL REFERENCES people,
    document TEXT NOT NULL REFERENCES documents,
    /** The version on which it is based. */
    version INTEGER NOT NULL,
    text TEXT NOT NULL,
    PRIMARY KEY (person, document)
  ) STRICT;`;

/** Of each page its own: whoever has a document open twice may write in both. */
export const unsavedTextsOfPages = `
  CREATE TABLE texts_of_pages (
    person TEXT NOT NULL REFERENCES people,
    document TEXT NOT NULL REFERENCES documents,
    /** The version on which it is based. */
    version INTEGER NOT NULL,
    text TEXT NOT NULL,
    /** Made up by the page. Older clients have none. */
    page TEXT NOT NULL DEFAULT '',
    /** Grows with each text of the page. */
    step INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (person, document, page)
  ) STRICT;
  INSERT INTO texts_of_pages (person, document, version, text) SELECT person, document, version, text FROM unsaved_texts;
  DROP TABLE unsaved_texts;
  ALTER TABLE texts_of_pages RENAME TO unsaved_texts;`;
