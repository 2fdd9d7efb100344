import { WorkbenchAppId } from "../../common/workbench.ts";
import type { Writer } from "../data/database.ts";

/** By which web applications begin calls. `accounts`: whom they want called, as JSON. */
export const launchCodeTable = `
  CREATE TABLE launch_codes (
    code TEXT PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('single_voip', 'multi_voip')),
    agent INTEGER NOT NULL,
    accounts TEXT NOT NULL,
    /** In seconds. */
    runs_out INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;`;

const groups = [{ id: 1, name: "办公" }];

/** Without an address an application is used through its conversation. */
const apps = [
  { id: WorkbenchAppId.KELVOMeetingAppId, name: "会议", description: "预约和参加会议" },
  { id: WorkbenchAppId.KELVOCalendar, name: "日程助手", description: "提醒即将开始的日程" },
];

export function addApps(organisation: Writer): void {
  organisation.run`
    CREATE TABLE app_groups (id INTEGER PRIMARY KEY, name TEXT NOT NULL, place INTEGER NOT NULL) STRICT`;
  organisation.run`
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
    ) STRICT`;
  for (const { id, name } of groups) organisation.run`INSERT INTO app_groups VALUES (${id}, ${name}, ${id})`;
  for (const [place, { id, name, description }] of apps.entries()) {
    organisation.run`INSERT INTO apps VALUES (${id}, ${3_000_000 + id}, 1, ${place}, ${name}, ${description}, '', '')`;
  }
}
