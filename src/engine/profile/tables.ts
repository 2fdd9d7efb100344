import { Hidden } from "./hidden.ts";

/**
 * People and their settings. Ids are text, but those of departments are numbers. No person, department or company has
 * the id of another one. `hides` and `hides_outside` are bits of `Hidden`. The syllables in `pinyin` are separated by
 * spaces.
 */
export const peopleTables = `
  CREATE TABLE policies (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT, WITHOUT ROWID;

  CREATE TABLE companies (
    id TEXT PRIMARY KEY,
    short_name TEXT NOT NULL,
    name TEXT NOT NULL,
    info_url TEXT NOT NULL DEFAULT '',
    auth_type INTEGER NOT NULL DEFAULT 0,
    is_away INTEGER NOT NULL DEFAULT 0,
    least_version TEXT NOT NULL DEFAULT ''
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE people (
    id TEXT PRIMARY KEY,
    company TEXT NOT NULL REFERENCES companies,
    account TEXT NOT NULL DEFAULT '' COLLATE NOCASE,
    status TEXT NOT NULL DEFAULT 'member' CHECK (status IN ('invited', 'member', 'left')),
    type INTEGER NOT NULL DEFAULT 0,
    joined INTEGER NOT NULL DEFAULT 0,
    name TEXT NOT NULL,
    english_name TEXT NOT NULL DEFAULT '',
    pinyin TEXT NOT NULL DEFAULT '',
    initials TEXT NOT NULL DEFAULT '',
    gender INTEGER NOT NULL DEFAULT 0,
    avatar TEXT NOT NULL DEFAULT '',
    calling_code TEXT NOT NULL DEFAULT '86',
    mobile TEXT NOT NULL DEFAULT '',
    is_mobile_verified INTEGER NOT NULL DEFAULT 0,
    phone TEXT NOT NULL DEFAULT '',
    email TEXT NOT NULL DEFAULT '',
    position TEXT NOT NULL DEFAULT '',
    real_name TEXT NOT NULL DEFAULT '',
    is_real_name_verified INTEGER NOT NULL DEFAULT 0,
    custom_values TEXT NOT NULL DEFAULT '{}',
    hides INTEGER NOT NULL DEFAULT 0,
    hides_outside INTEGER NOT NULL DEFAULT 0,
    cloud_id TEXT NOT NULL DEFAULT '0',
    open_id TEXT NOT NULL DEFAULT '',
    sees_directory INTEGER NOT NULL DEFAULT 1,
    is_administrator INTEGER NOT NULL DEFAULT 0,
    may_go_outside INTEGER NOT NULL DEFAULT 1,
    chat_rule TEXT NOT NULL DEFAULT 'open' CHECK (chat_rule IN ('open', 'ask', 'closed')),
    contact_rule TEXT NOT NULL DEFAULT 'ask' CHECK (contact_rule IN ('open', 'ask', 'closed')),
    search_text TEXT GENERATED ALWAYS AS (lower(replace(
      name || char(10) || english_name || char(10) || pinyin || char(10) || initials || char(10) || account
        || CASE WHEN (hides | hides_outside) & ${Hidden.phone} THEN '' ELSE char(10) || phone END, ' ', ''))) STORED
  ) STRICT;
  CREATE UNIQUE INDEX people_by_account ON people (account) WHERE account <> '';
  CREATE INDEX people_of_company ON people (company);
  CREATE INDEX people_elsewhere ON people (id) WHERE status <> 'member';
  CREATE INDEX people_by_mobile ON people (mobile) WHERE mobile <> '';
  CREATE INDEX people_by_cloud_id ON people (cloud_id) WHERE cloud_id <> '0';

  CREATE TABLE pictures (address TEXT PRIMARY KEY, type TEXT NOT NULL, bytes BLOB NOT NULL) STRICT;

  CREATE TABLE departments (
    id INTEGER PRIMARY KEY CHECK (id >= 100),
    company TEXT NOT NULL REFERENCES companies,
    parent INTEGER REFERENCES departments,
    name TEXT NOT NULL,
    place INTEGER NOT NULL DEFAULT 0,
    is_unit INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX departments_by_parent ON departments (parent);
  CREATE INDEX units ON departments (id) WHERE is_unit;

  CREATE TABLE members (
    department INTEGER NOT NULL REFERENCES departments,
    person TEXT NOT NULL REFERENCES people,
    job TEXT NOT NULL DEFAULT '',
    is_main INTEGER NOT NULL DEFAULT 1,
    place INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (department, person)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX departments_of_person ON members (person);

  CREATE TABLE accounts (
    person TEXT PRIMARY KEY REFERENCES people,
    password TEXT NOT NULL,
    password_state TEXT NOT NULL DEFAULT 'good'
      CHECK (password_state IN ('good', 'initial', 'expired', 'reset', 'weak')),
    wrong_passwords INTEGER NOT NULL DEFAULT 0,
    last_wrong_password INTEGER NOT NULL DEFAULT 0,
    is_disabled INTEGER NOT NULL DEFAULT 0,
    binding TEXT NOT NULL DEFAULT 'free' CHECK (binding IN ('free', 'wanted', 'needed')),
    checks_devices INTEGER NOT NULL DEFAULT 0,
    phone_refusal INTEGER NOT NULL DEFAULT 0
  ) STRICT;

  CREATE TABLE sessions (
    person TEXT PRIMARY KEY REFERENCES people,
    token TEXT NOT NULL,
    device TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE devices (
    person TEXT NOT NULL REFERENCES people,
    device TEXT NOT NULL,
    is_known INTEGER NOT NULL DEFAULT 0,
    wrong_checks INTEGER NOT NULL DEFAULT 0,
    last_wrong_check INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (person, device)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE device_applications (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    person TEXT NOT NULL REFERENCES people,
    device TEXT NOT NULL,
    reason TEXT NOT NULL,
    time INTEGER NOT NULL,
    state INTEGER NOT NULL DEFAULT 0
  ) STRICT;

  CREATE TABLE code_requests (target TEXT NOT NULL, time INTEGER NOT NULL) STRICT;
  CREATE INDEX code_requests_by_target ON code_requests (target, time);

  CREATE TABLE presences (
    person TEXT PRIMARY KEY REFERENCES people,
    status INTEGER NOT NULL,
    seen INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE personal_values (
    owner TEXT NOT NULL REFERENCES people,
    key TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (owner, key)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE remarks (
    owner TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    name TEXT NOT NULL DEFAULT '',
    description TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (owner, person)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE favourite_people (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    owner TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    UNIQUE (owner, person)
  ) STRICT;

  CREATE TABLE favourite_departments (
    owner TEXT NOT NULL REFERENCES people,
    department INTEGER NOT NULL REFERENCES departments,
    PRIMARY KEY (owner, department)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE outside_contacts (
    owner TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (owner, person)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE contact_applications (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    applicant TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    reason TEXT NOT NULL,
    source INTEGER NOT NULL,
    is_accepted INTEGER NOT NULL DEFAULT 0,
    is_read INTEGER NOT NULL DEFAULT 0,
    UNIQUE (applicant, person)
  ) STRICT;
  CREATE INDEX contact_applications_to ON contact_applications (person);

  CREATE TABLE chat_permissions (
    applicant TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (applicant, person)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE revealed_mobiles (
    owner TEXT NOT NULL REFERENCES people,
    person TEXT NOT NULL REFERENCES people,
    day INTEGER NOT NULL,
    PRIMARY KEY (owner, day, person)
  ) STRICT, WITHOUT ROWID;`;

/**
 * People whose names have capital letters other than A to Z. There are few, and SQLite cannot lower these letters in
 * `search_text`, so their names are compared separately.
 */
export const otherCapitalsView = `
  CREATE INDEX people_with_other_capitals ON people (id, search_text)
    WHERE search_text GLOB '*[\u00b5-\u1fff\u2126-\u2d2f\ua640-\uabff\uf900-\ufb4e\uff21-\uff3a]*';
  CREATE VIEW other_capitals AS
    SELECT id, search_text FROM people WHERE search_text GLOB '*[\u00b5-\u1fff\u2126-\u2d2f\ua640-\uabff\uf900-\ufb4e\uff21-\uff3a]*';`;

/** In the column `device` it stands for all devices that are not known yet. */
export const EVERY_DEVICE = "*";
/** There it stands for all browsers outside of clients. */
export const ANY_BROWSER = "browser";
