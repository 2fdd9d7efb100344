import { UserType } from "../../../../../common/codes/user.ts";
import type { MemberDisplayRecord } from "../../../../lib/conversation/memberOrder.ts";
import { t } from "../../../../lib/translator.ts";

export type Member = MemberDisplayRecord;
export type Person = Member & { userType: Exclude<UserType, typeof UserType.kApp | typeof UserType.kRobot> };

/** A title above some of the members. */
export interface Title {
  id: string;
  title: string;
  /** The people below use the consumer messenger. */
  isOnMessenger?: boolean;
}

export type BarRow = Member | Title;

export const isMember = (row: BarRow): row is Member => "userId" in row;
export const isPerson = (row: BarRow): row is Person => isMember(row) && row.userType < UserType.kApp;
export const companyOf = ({ externalCompanyName, corpany }: Member): string =>
  (corpany && (externalCompanyName || corpany.corpShortName)) ?? "";

/** People first, then applications and robots. */
export function barRows(members: readonly Member[], isSortedByHand: boolean): BarRow[] {
  const people = members.filter(isPerson);
  const [apps, robots] = [UserType.kApp, UserType.kRobot].map((kind) =>
    members.filter(({ userType }) => userType === kind),
  ) as [Member[], Member[]];
  return [
    // An order made by hand mixes companies, so there are no titles and each person's row shows the company.
    ...(isSortedByHand ? people : withCompanies(people)),
    ...(apps.length > 0 ? [{ id: "apps", title: t("群应用") }, ...apps] : []),
    ...(robots.length > 0 ? [{ id: "robots", title: t("群机器人 ·{a}", { a: robots.length }) }, ...robots] : []),
  ];
}

/** Adds the name of each other company above its first person. */
export function withCompanies(people: readonly Member[]): BarRow[] {
  const companies = new Set<string>();
  return people.flatMap((person): BarRow[] => {
    const { corpany, userType } = person;
    if (!corpany || companies.has(corpany.corpanyId)) return [person];
    companies.add(corpany.corpanyId);
    const title = corpany.corpShortName || corpany.name;
    return [{ id: `company ${corpany.corpanyId}`, title, isOnMessenger: userType === UserType.kOuterUser }, person];
  });
}
