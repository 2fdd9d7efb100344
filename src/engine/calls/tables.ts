/**
 * Rooms exist only while they are open. Times are in ms. A member with status "waiting" and an exit reason cannot be
 * reached, which the caller is told a moment later. `beats` is increased by the member's client as long as it runs.
 */
export const callTables = `
  CREATE TABLE call_rooms (
    id TEXT PRIMARY KEY,
    type INTEGER NOT NULL,
    name TEXT NOT NULL,
    conversation TEXT NOT NULL,
    creator TEXT NOT NULL REFERENCES people,
    answered INTEGER,
    presenter TEXT,
    document TEXT
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE call_members (
    room TEXT NOT NULL REFERENCES call_rooms ON DELETE CASCADE,
    person TEXT NOT NULL REFERENCES people,
    place INTEGER NOT NULL,
    status INTEGER NOT NULL,
    exit_reason INTEGER NOT NULL DEFAULT 0,
    rung INTEGER NOT NULL,
    beats INTEGER NOT NULL DEFAULT 0,
    has_video INTEGER NOT NULL,
    is_talking INTEGER NOT NULL DEFAULT 0,
    is_ready INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (room, person)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX calls_of_person ON call_members (person, status);`;
