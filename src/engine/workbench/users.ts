import type { UserId } from "../../bridge/ids.ts";
import type { AppId } from "../../bridge/workbench.ts";
import type { Reader } from "../data/database.ts";
import { lastingAddress, type SiteName } from "../sites/addresses.ts";

/** Whether somebody may see and use an application. Everything that belongs to an application checks this. */
export function mayUse(organisation: Reader, person: UserId, app: AppId): boolean {
  return organisation.row`SELECT 1 FROM app_users WHERE person = ${person} AND app = ${app}` !== undefined;
}

/** A site with pages of applications is only for people who may use one of them. */
export function mayEnter(organisation: Reader, person: UserId, site: SiteName): boolean {
  const { living, usable } = organisation.row<{ living: number; usable: number }>`
    SELECT count(*) AS living, count(person) AS usable
    FROM apps LEFT JOIN app_users ON app = id AND person = ${person}
    WHERE instr(home_url, ${lastingAddress(site, "/")}) = 1`!;
  return living === 0 || usable > 0;
}
