/*
 * Describes the tables of the workbench and puts in the first applications. `firstAppTables`
 * creates groups and applications and fills them, `appDetailColumns` widens `apps`, and
 * `appTables` adds what refers to an application: who may use it, who has pinned it, its figures
 * and its answers. The view `app_users` reads `is_on` and `is_for_all`, so it can be queried only
 * once those columns exist.
 */
import { WorkbenchAppId } from "../../common/workbench.ts";
import type { Version } from "../data/database.ts";

/** Codes by which web applications start calls. `accounts` lists the people to call, as JSON. */
export const launchCodeTable = `
  CREATE TABLE launch_codes (
    code TEXT PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('single_voip', 'multi_voip')),
    agent INTEGER NOT NULL,
    accounts TEXT NOT NULL,
    /** In seconds. */
    runs_out INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;`;

/**
 * `firstAppTables` writes group 1 as a literal into its applications, so this id has to stay.
 */
const groups = [{ id: 1, name: "办公" }];

/** An application without an address is used through its conversation. */
export const firstApps = [
  { id: WorkbenchAppId.KELVOMeetingAppId, name: "会议", description: "预约和参加会议" },
  { id: WorkbenchAppId.KELVOCalendar, name: "日程助手", description: "提醒即将开始的日程" },
];

export const firstAppTables: Version = {
  tables: `
    CREATE TABLE app_groups (id INTEGER PRIMARY KEY, name TEXT NOT NULL, place INTEGER NOT NULL) STRICT;
    CREATE TABLE apps (
      id INTEGER PRIMARY KEY,
      agent INTEGER NOT NULL UNIQUE,
      app_group INTEGER NOT NULL REFERENCES app_groups,
      place INTEGER NOT NULL,
      name TEXT NOT NULL,
      description TEXT NOT NULL,
      /** A picture of the organisation's, or empty. */
      icon TEXT NOT NULL,
      home_url TEXT NOT NULL
    ) STRICT;`,
  fill(organisation) {
    // Groups go in first because `app_group` refers to them. The id serves as place too.
    for (const { id, name } of groups) {
      organisation.run`INSERT INTO app_groups (id, name, place) VALUES (${id}, ${name}, ${id})`;
    }
    // The position in `firstApps` becomes the place, 0 and 1. The agent number is 3000000 plus the
    // id, which satisfies UNIQUE as long as ids differ.
    for (const [place, { id, name, description }] of firstApps.entries()) {
      organisation.run`
        INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url)
        VALUES (${id}, ${3_000_000 + id}, 1, ${place}, ${name}, ${description}, '', '')`;
    }
  },
};

/**
 * `app_users` is where access is decided, and `mayUse` merely looks for a row in it. Being
 * switched off or having left outweighs every grant. For departments it climbs from those of the
 * person to their parents: somebody in department 7 below 3 has 7 and 3 in `above`, so a grant to
 * 3 reaches them, while a grant to 7 does not reach a person who is only in 3. UNION drops ids
 * already found, so the climb ends even if parents form a circle.
 */
export const appTables = `
  /** Who may see and use an application that is not for all: people, and whoever works in a department or below it. */
  CREATE TABLE app_people (
    app INTEGER NOT NULL REFERENCES apps ON DELETE CASCADE,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (app, person)
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE app_departments (
    app INTEGER NOT NULL REFERENCES apps ON DELETE CASCADE,
    department INTEGER NOT NULL REFERENCES departments ON DELETE CASCADE,
    PRIMARY KEY (app, department)
  ) STRICT, WITHOUT ROWID;
  CREATE VIEW app_users AS
    SELECT apps.id AS app, people.id AS person FROM people CROSS JOIN apps
    WHERE people.status <> 'left' AND apps.is_on AND (
      apps.is_for_all
      OR EXISTS (SELECT 1 FROM app_people WHERE app_people.app = apps.id AND app_people.person = people.id)
      OR EXISTS (
        WITH RECURSIVE above (id) AS (
          SELECT department FROM members WHERE members.person = people.id
          UNION
          SELECT parent FROM above JOIN departments USING (id) WHERE parent IS NOT NULL
        ) SELECT 1 FROM above JOIN app_departments ON department = above.id WHERE app_departments.app = apps.id));

  /** Those that somebody has chosen on the phone. */
  CREATE TABLE common_apps (
    person TEXT NOT NULL REFERENCES people,
    app INTEGER NOT NULL REFERENCES apps ON DELETE CASCADE,
    place INTEGER NOT NULL,
    PRIMARY KEY (person, app)
  ) STRICT, WITHOUT ROWID;

  /** What an application shows of itself on the workbench. */
  CREATE TABLE app_figures (
    app INTEGER NOT NULL REFERENCES apps ON DELETE CASCADE,
    place INTEGER NOT NULL,
    label TEXT NOT NULL,
    value TEXT NOT NULL,
    address TEXT NOT NULL,
    PRIMARY KEY (app, place)
  ) STRICT, WITHOUT ROWID;

  /** To the items of its menu. */
  CREATE TABLE app_answers (
    app INTEGER NOT NULL REFERENCES apps ON DELETE CASCADE,
    key TEXT NOT NULL,
    text TEXT NOT NULL,
    PRIMARY KEY (app, key)
  ) STRICT, WITHOUT ROWID;`;

/**
 * SQLite adds a NOT NULL column only with a default, which the existing rows then take: they are
 * switched on, open to all, plain and without a menu.
 */
export const appDetailColumns: Version = {
  tables: `
    /** Known to the application's server alone: nothing that a page or a log gets may hold it. */
    ALTER TABLE apps ADD COLUMN secret TEXT NOT NULL DEFAULT '';
    /** Functions of the client that its pages may use besides those for all, as JSON. */
    ALTER TABLE apps ADD COLUMN functions TEXT NOT NULL DEFAULT '["chooseImage","uploadImage","downloadImage"]';
    /** 0 plain, 1 key figures, 2 a picture, 3 a list, 4 a web page */
    ALTER TABLE apps ADD COLUMN style INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE apps ADD COLUMN menu TEXT NOT NULL DEFAULT '[]';
    /** One that is switched off keeps its name and picture in chats. */
    ALTER TABLE apps ADD COLUMN is_on INTEGER NOT NULL DEFAULT 1;
    ALTER TABLE apps ADD COLUMN is_for_all INTEGER NOT NULL DEFAULT 1;`,
  // Replaces the empty default, with which signatures could be computed by anybody. `randomblob`
  // runs anew for each row, so applications do not share a secret; 16 bytes give 32 hex digits.
  fill: (organisation) => organisation.run`UPDATE apps SET secret = lower(hex(randomblob(16)))`,
};
