import { NAMED_BY_ALL, RoomFlag } from "./codes/conversation.ts";

/**
 * The facts that decide what somebody may do in a group. Pages take them from the record of the conversation, the
 * engine from its tables.
 */
export interface GroupStanding {
  role: "owner" | "administrator" | "member";
  flag: number;
  /** The group has members of other companies. */
  isOutside: boolean;
  /** In a group with other companies: only those who manage it can rename it. */
  keepsName: boolean;
  /** 1: muted. 2: may write while all others are muted. */
  gag: 0 | 1 | 2;
}

type Rule = (standing: GroupStanding) => boolean;

const is =
  (name: keyof typeof RoomFlag): Rule =>
  ({ flag }) =>
    (flag & RoomFlag[name]) !== 0;

const owns: Rule = ({ role }) => role === "owner";
const manages: Rule = ({ role }) => role !== "member";
const isRestricted = is("fMaskMasterControl");
const isDepartment = is("fMaskIsDepartment");

/** Pages use these rules for what they offer, the engine for what it allows. */
const RIGHTS = {
  speak: (standing) => manages(standing) || (is("fMaskAllBan")(standing) ? standing.gag === 2 : standing.gag !== 1),
  /** For large groups see also `isNamedByManagers`. */
  rename: (standing) => manages(standing) || !(standing.isOutside ? standing.keepsName : isRestricted(standing)),
  /** People who are muted cannot either, which `speak` says. */
  writeNotice: (standing) => manages(standing) || !(standing.isOutside || isRestricted(standing)),
  useNickName: (standing) => standing.isOutside || is("fMaskOpenNickName")(standing),
  addMembers: (standing) => manages(standing) || !(isRestricted(standing) || is("fMaskConirmAddMember")(standing)),
  /** The request has to be confirmed by somebody who manages the group. */
  askToAddMembers: (standing) => manages(standing) || !isRestricted(standing) || is("fMaskConirmAddMember")(standing),
  leave: (standing) => manages(standing) || !is("fMaskRobiddenQuitRoom")(standing),
  /** Change the group's switches, mute members, accept new ones, and sort them. */
  manage: manages,
  /** Choose administrators and the next owner. */
  appoint: owns,
  dismiss: (standing) => owns(standing) && !isDepartment(standing),
  closeDepartmentGroup: (standing) => owns(standing) && isDepartment(standing),
} satisfies Record<string, Rule>;

export type GroupRight = keyof typeof RIGHTS;

/** Whether somebody has a right. `standing` is undefined for people who are not in the group. */
export function may(right: GroupRight, standing: GroupStanding | undefined): boolean {
  return standing !== undefined && RIGHTS[right](standing);
}

/** The owner can remove everybody, an administrator only plain members. */
export function mayRemove(remover: GroupStanding["role"] | undefined, member: GroupStanding["role"]): boolean {
  return remover === "owner" ? member !== "owner" : remover === "administrator" && member === "member";
}

export function isNamedByManagers({ isOutside, size }: { isOutside: boolean; size: number }): boolean {
  return isOutside && size > NAMED_BY_ALL;
}
