/**
 * A room is a conversation with all its messages; a seat is what it is for one person, who stays seated after leaving.
 * What has been read, removed or left is kept as the number of a message: counts and marks follow from the messages
 * behind it and can never contradict them. Messages are numbered in the order of their arrival.
 */
export const conversationTables = `
  CREATE TABLE rooms (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL DEFAULT '',
    owner TEXT NOT NULL DEFAULT '',
    flag INTEGER NOT NULL DEFAULT 0,
    has_order INTEGER NOT NULL DEFAULT 0,
    outside TEXT NOT NULL DEFAULT 'none' CHECK (outside IN ('none', 'outerConv', 'mvConv')),
    is_hidden_app INTEGER NOT NULL DEFAULT 0,
    keeps_name INTEGER NOT NULL DEFAULT 0,
    notice TEXT NOT NULL DEFAULT '[]',
    notice_time INTEGER NOT NULL DEFAULT 0,
    notice_author TEXT NOT NULL DEFAULT ''
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE seats (
    person TEXT NOT NULL REFERENCES people,
    room TEXT NOT NULL REFERENCES rooms,
    place INTEGER NOT NULL DEFAULT 0,
    nick_name TEXT NOT NULL DEFAULT '',
    is_admin INTEGER NOT NULL DEFAULT 0,
    gag INTEGER NOT NULL DEFAULT 0,
    is_member INTEGER NOT NULL DEFAULT 1,
    left_by_self INTEGER NOT NULL DEFAULT 0,
    after INTEGER NOT NULL DEFAULT 0,
    until INTEGER NOT NULL DEFAULT ${Number.MAX_SAFE_INTEGER},
    read_to INTEGER NOT NULL DEFAULT 0,
    marks_seen_to INTEGER NOT NULL DEFAULT 0,
    removed_at INTEGER,
    touched INTEGER NOT NULL DEFAULT 0,
    is_marked_unread INTEGER NOT NULL DEFAULT 0,
    is_pinned INTEGER NOT NULL DEFAULT 0,
    is_muted INTEGER NOT NULL DEFAULT 0,
    is_saved INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (person, room)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX members_of_room ON seats (room, place) WHERE is_member;

  CREATE TABLE messages (
    number INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    room TEXT NOT NULL REFERENCES rooms,
    sender TEXT NOT NULL,
    kind INTEGER NOT NULL,
    flag INTEGER NOT NULL DEFAULT 0,
    time INTEGER NOT NULL,
    revoked INTEGER NOT NULL DEFAULT 0,
    state TEXT NOT NULL DEFAULT 'sent' CHECK (state IN ('sending', 'sent', 'failed')),
    /** The only one who gets it, or empty. What is still being sent is only for its sender. */
    reader TEXT NOT NULL DEFAULT '',
    recipients INTEGER NOT NULL DEFAULT 0,
    confirmations INTEGER NOT NULL DEFAULT 0,
    content TEXT NOT NULL,
    /** What a search looks through. */
    words TEXT NOT NULL,
    counts INTEGER NOT NULL GENERATED ALWAYS AS (kind < 1000 AND revoked = 0 AND reader = '') VIRTUAL
  ) STRICT;
  CREATE INDEX messages_of_room ON messages (room, number);
  CREATE INDEX counted_messages ON messages (room, number, sender) WHERE counts;
  /**
   * Statements that use these two name the same bare numbers. With a bound value in their place SQLite has to compile the
   * statement anew at each call.
   */
  CREATE INDEX wanted_receipts ON messages (room, number) WHERE flag & 16384;
  CREATE INDEX waiting_invitations ON messages (reader, room, number) WHERE kind = 1029;
  CREATE INDEX unfinished_messages ON messages (sender) WHERE state = 'sending';

  CREATE TABLE mentions (
    room TEXT NOT NULL,
    message INTEGER NOT NULL REFERENCES messages ON UPDATE CASCADE,
    /** '0' is everybody. */
    person TEXT NOT NULL,
    PRIMARY KEY (room, message, person)
  ) STRICT, WITHOUT ROWID;

  /** What somebody did with a message, for oneself. */
  CREATE TABLE marks (
    person TEXT NOT NULL REFERENCES people,
    message INTEGER NOT NULL REFERENCES messages ON UPDATE CASCADE,
    is_deleted INTEGER NOT NULL DEFAULT 0,
    is_confirmed INTEGER NOT NULL DEFAULT 0,
    is_heard INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (message, person)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE typing (
    room TEXT NOT NULL,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (room, person)
  ) STRICT, WITHOUT ROWID;

  /** Their conversations lie in a folder. */
  CREATE TABLE hidden_apps (app INTEGER PRIMARY KEY REFERENCES apps) STRICT;

  CREATE TABLE contact_counts (
    owner TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    count INTEGER NOT NULL,
    PRIMARY KEY (owner, person)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE files (id TEXT PRIMARY KEY, name TEXT NOT NULL, size INTEGER NOT NULL) STRICT, WITHOUT ROWID;
  CREATE TABLE file_parts (
    file TEXT NOT NULL REFERENCES files,
    place INTEGER NOT NULL,
    bytes BLOB NOT NULL,
    PRIMARY KEY (file, place)
  ) STRICT;

  INSERT INTO switches VALUES ('isReadReceiptMode', 'true');`;

/** The id that the sending page has given a message. Earlier it was a part of the content. */
export const clientIdColumn = `
  ALTER TABLE messages ADD COLUMN client_id TEXT NOT NULL DEFAULT '';
  UPDATE messages SET client_id = coalesce(CASE WHEN json_valid(content) THEN content ->> 'clientId' END, '')
    WHERE instr(content, '"clientId"');
  CREATE INDEX messages_by_client ON messages (sender, client_id) WHERE client_id <> '';`;

/** No longer used: a mark for each message that somebody had missed was too slow. */
export const absenceColumn = "ALTER TABLE marks ADD COLUMN was_away INTEGER NOT NULL DEFAULT 0";

/**
 * An absence is a range of message numbers, open at its start and closed at its end: with after =
 * 10 and until = 14, messages 11 to 14 are hidden, while 10 and 15 are shown. Numbers run through
 * all rooms, so the view has to match the room as well as the range. As after is part of the key,
 * one person can have several absences in a room. UNION ALL does not merge its two halves: a
 * message that somebody deleted and that also lies in an absence appears twice, so counting rows
 * of the view would count it twice.
 */
export const absenceTable = `
  /** Between leaving a group and being taken back: what was said then was not meant for this person. */
  CREATE TABLE absences (
    person TEXT NOT NULL REFERENCES people,
    room TEXT NOT NULL REFERENCES rooms,
    after INTEGER NOT NULL,
    until INTEGER NOT NULL,
    PRIMARY KEY (person, room, after)
  ) STRICT, WITHOUT ROWID;

  /** What somebody does not see of all that was said since they were seated. */
  CREATE VIEW hidden_messages AS
    SELECT person, message FROM marks WHERE is_deleted
    UNION ALL
    SELECT person, number FROM messages JOIN absences ON absences.room = messages.room AND number > after AND number <= until;`;

/** A room's value for somebody who has left: the one of that moment, even if it was changed since. */
const valueFor = (column: string) => `
    CASE WHEN is_member THEN rooms.${column} ELSE coalesce(
      (SELECT former_rooms.${column} FROM former_rooms
        WHERE former_rooms.room = rooms.id AND former_rooms.until >= seats.until
        ORDER BY former_rooms.until LIMIT 1),
      rooms.${column}) END AS ${column}`;

/**
 * What each person may know of a conversation. Members know how it is now. Whoever has left knows it as it was then.
 * Whatever shows somebody the name, the notice or the people of a group reads them here.
 */
export const visibleRoomViews = `
  /** The newest event at that time. Several people may leave between two messages. */
  ALTER TABLE seats ADD COLUMN left_after_event INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX seats_of_room ON seats (room, place);

  /** How a group was before each change, and the newest message of that moment. */
  CREATE TABLE former_rooms (
    room TEXT NOT NULL REFERENCES rooms,
    until INTEGER NOT NULL,
    name TEXT NOT NULL,
    owner TEXT NOT NULL,
    notice TEXT NOT NULL,
    notice_time INTEGER NOT NULL,
    notice_author TEXT NOT NULL,
    PRIMARY KEY (room, until)
  ) STRICT, WITHOUT ROWID;
  /** A trigger, so that changes by older clients are noted too. */
  CREATE TRIGGER room_changed AFTER UPDATE OF name, owner, notice ON rooms
    WHEN old.id GLOB '[RE]:*' AND (old.name, old.owner, old.notice) <> (new.name, new.owner, new.notice)
  BEGIN
    INSERT OR IGNORE INTO former_rooms (room, until, name, owner, notice, notice_time, notice_author)
    VALUES (old.id, (SELECT coalesce(max(number), 0) FROM messages),
      old.name, old.owner, old.notice, old.notice_time, old.notice_author);
  END;

  CREATE VIEW visible_rooms AS
    SELECT person AS viewer, rooms.id, flag, has_order, outside, is_hidden_app, keeps_name,
      ${["name", "owner", "notice", "notice_time", "notice_author"].map(valueFor).join(",")}
    FROM seats JOIN rooms ON rooms.id = seats.room;

  /** Whoever has left is among the people of that moment. */
  CREATE VIEW visible_members AS
    SELECT own.person AS viewer, own.room, other.person, other.place, other.nick_name, other.is_admin, other.gag
    FROM seats AS own CROSS JOIN seats AS other INDEXED BY seats_of_room ON other.room = own.room
    WHERE CASE WHEN own.is_member THEN other.is_member ELSE
      other.after < own.until
        AND (other.is_member OR (other.until, other.left_after_event) >= (own.until, own.left_after_event))
        AND NOT EXISTS (SELECT 1 FROM absences WHERE absences.person = other.person AND absences.room = own.room
          AND absences.after < own.until AND absences.until >= own.until)
      END;`;
