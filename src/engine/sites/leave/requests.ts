import type { UserId } from "../../../bridge/ids.ts";
import type { KeyFigure } from "../../../bridge/workbench.ts";
import type { Reader, Writer } from "../../data/database.ts";
import { lastingAddress } from "../addresses.ts";
import type { Day } from "../days.ts";

export const leaveTables = `
  /** Who decides for a department's people, and for those of all departments below that have nobody. */
  CREATE TABLE leave_superiors (
    department INTEGER PRIMARY KEY REFERENCES departments,
    person TEXT NOT NULL REFERENCES people
  ) STRICT;
  CREATE TABLE leave_requests (
    id INTEGER PRIMARY KEY,
    /** The form that was filled in: sent twice, it is still one request. */
    form TEXT NOT NULL,
    person TEXT NOT NULL REFERENCES people,
    superior TEXT NOT NULL REFERENCES people,
    kind TEXT NOT NULL,
    first_day TEXT NOT NULL,
    last_day TEXT NOT NULL,
    reason TEXT NOT NULL,
    /** Who does the person's work meanwhile, or empty. */
    deputy TEXT NOT NULL,
    /** In the media store, or empty. */
    picture TEXT NOT NULL,
    state TEXT NOT NULL DEFAULT 'waiting' CHECK (state IN ('waiting', 'approved', 'refused')),
    answer TEXT NOT NULL DEFAULT '',
    UNIQUE (person, form)
  ) STRICT;
  CREATE INDEX leave_to_decide ON leave_requests (superior) WHERE state = 'waiting';
  CREATE VIEW leave AS
    SELECT leave_requests.id, kind, first_day AS firstDay, last_day AS lastDay, reason, picture, state, answer,
      person, people.name, superior, superiors.name AS superiorName, deputy, coalesce(deputies.name, '') AS deputyName
    FROM leave_requests JOIN people ON people.id = person JOIN people AS superiors ON superiors.id = superior
    LEFT JOIN people AS deputies ON deputies.id = deputy;`;

export function addSuperiors(organisation: Writer): void {
  organisation.run`
    INSERT OR IGNORE INTO leave_superiors (department, person)
    SELECT department, person FROM members JOIN people ON people.id = person
    WHERE is_main AND position = '部门主任' AND status = 'member'`;
  organisation.run`
    INSERT OR IGNORE INTO leave_superiors (department, person)
    SELECT departments.id, people.id FROM people JOIN departments ON departments.company = people.company
    WHERE position = '院长' AND status = 'member' AND parent IS NULL`;
}

export const KINDS = ["年假", "事假", "病假", "调休"] as const;

export interface Asked {
  kind: (typeof KINDS)[number];
  firstDay: Day;
  lastDay: Day;
  reason: string;
  deputy: UserId | "";
  picture: string;
}

export interface Leave extends Asked {
  id: number;
  person: UserId;
  name: string;
  superior: UserId;
  superiorName: string;
  deputyName: string;
  state: "waiting" | "approved" | "refused";
  /** The superior's comment. */
  answer: string;
}

/**
 * The person who decides on somebody's requests. For the head of a department it is the head of the next higher one.
 */
export function superiorOf(organisation: Reader, person: UserId): { id: UserId; name: string } | undefined {
  return organisation.row`
    WITH RECURSIVE above (department, distance) AS (
      SELECT department, 0 FROM members WHERE person = ${person} AND is_main
      UNION ALL
      SELECT parent, distance + 1 FROM above JOIN departments ON id = department WHERE parent IS NOT NULL
    )
    SELECT people.id, name FROM above JOIN leave_superiors USING (department) JOIN people ON people.id = person
    WHERE person <> ${person} AND status = 'member' ORDER BY distance LIMIT 1`;
}

export const leaveNumbered = (organisation: Reader, id: string | number): Leave | undefined =>
  organisation.row`SELECT * FROM leave WHERE id = ${id}`;

/** What was asked for by this form. */
export const leaveAskedBy = (organisation: Reader, person: UserId, form: number): Pick<Leave, "id"> | undefined =>
  organisation.row`SELECT id FROM leave_requests WHERE person = ${person} AND form = ${String(form)}`;

export const leaveOf = (organisation: Reader, person: UserId): Leave[] =>
  organisation.rows`SELECT * FROM leave WHERE person = ${person} ORDER BY firstDay DESC, id DESC`;

export const leaveToDecide = (organisation: Reader, superior: UserId): Leave[] =>
  organisation.rows`SELECT * FROM leave WHERE superior = ${superior} AND state = 'waiting' ORDER BY id`;

/** Numbers that the workbench shows for leave. */
export function leaveFigures(organisation: Reader, person: UserId): KeyFigure[] {
  const { toDecide, waiting } = organisation.row<{ toDecide: number; waiting: number }>`
    SELECT count(*) FILTER (WHERE superior = ${person}) AS toDecide, count(*) FILTER (WHERE person = ${person}) AS waiting
    FROM leave_requests WHERE state = 'waiting' AND ${person} IN (superior, person)`!;
  return [
    { key: "待我审批", value: String(toDecide), jumpUrl: lastingAddress("leave", "/decide") },
    { key: "审批中", value: String(waiting), jumpUrl: lastingAddress("leave", "/waiting") },
  ];
}
