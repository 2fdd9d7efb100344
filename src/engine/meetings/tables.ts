/** Times are in seconds. Ids begin at a high number, so that nobody takes them for a count. */
export const meetingTables = `
  CREATE TABLE meetings (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    creator TEXT NOT NULL REFERENCES people,
    type INTEGER NOT NULL,
    topic TEXT NOT NULL,
    remark TEXT NOT NULL,
    is_video INTEGER NOT NULL,
    status INTEGER NOT NULL,
    begins INTEGER NOT NULL,
    ends INTEGER NOT NULL,
    has_begun INTEGER NOT NULL DEFAULT 0,
    has_ended INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL,
    updated INTEGER NOT NULL,
    /** How long before the beginning, or 0. */
    reminder INTEGER NOT NULL,
    is_reminded INTEGER NOT NULL DEFAULT 0,
    /** People of the consumer messenger, as JSON. */
    guests TEXT NOT NULL,
    attachments TEXT NOT NULL,
    /** In addresses that lead to it. */
    code TEXT UNIQUE,
    /** While people can be in it. */
    room TEXT NOT NULL DEFAULT ''
  ) STRICT;
  INSERT INTO sqlite_sequence VALUES ('meetings', 830000);
  CREATE INDEX open_meetings ON meetings (begins) WHERE status IN (0, 1, 5);

  CREATE TABLE meeting_people (
    meeting INTEGER NOT NULL REFERENCES meetings,
    person TEXT NOT NULL REFERENCES people,
    place INTEGER NOT NULL,
    answer INTEGER NOT NULL DEFAULT 0,
    flag INTEGER NOT NULL,
    took_part INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (person, meeting)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX people_of_meeting ON meeting_people (meeting, place);

  /** Who has followed a link to it. */
  CREATE TABLE meeting_visitors (
    meeting INTEGER NOT NULL REFERENCES meetings,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (meeting, person)
  ) STRICT, WITHOUT ROWID;

  /** Cards show how their meeting stands, also old ones. */
  CREATE TABLE meeting_cards (
    meeting INTEGER NOT NULL REFERENCES meetings,
    message TEXT NOT NULL,
    PRIMARY KEY (meeting, message)
  ) STRICT, WITHOUT ROWID;

  /** Conversations that the meeting was sent to. */
  CREATE TABLE meeting_shares (
    meeting INTEGER NOT NULL REFERENCES meetings,
    room TEXT NOT NULL REFERENCES rooms,
    PRIMARY KEY (meeting, room)
  ) STRICT, WITHOUT ROWID;`;

/** Whether the meeting has called its people, which happens once, when its time has come. */
export const calledColumn = `
  ALTER TABLE meetings ADD COLUMN is_called INTEGER NOT NULL DEFAULT 0;
  UPDATE meetings SET is_called = 1 WHERE status <> 0;`;
