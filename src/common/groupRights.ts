import { NAMED_BY_ALL, RoomFlag } from "./codes/conversation.ts";

/** What decides what somebody may do in a group. Pages have it from the record, the engine from its tables. */
export interface GroupStanding {
  role: "owner" | "administrator" | "member";
  flag: number;
  /** With people of other companies. */
  isOutside: boolean;
  /** An outside group is named by those who manage it. */
  keepsName: boolean;
  /** 1: muted. 2: speaks while all others are muted. */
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

/** Asked by pages for what they offer, and by the engine for what it does. */
const RIGHTS = {
  speak: (standing) => manages(standing) || (is("fMaskAllBan")(standing) ? standing.gag === 2 : standing.gag !== 1),
  /** One more rule holds for crowds: `isNamedByManagers`. */
  rename: (standing) => manages(standing) || !(standing.isOutside ? standing.keepsName : isRestricted(standing)),
  /** Whoever is muted cannot either. */
  writeNotice: (standing) => manages(standing) || !(standing.isOutside || isRestricted(standing)),
  useNickName: (standing) => standing.isOutside || is("fMaskOpenNickName")(standing),
  addMembers: (standing) => manages(standing) || !(isRestricted(standing) || is("fMaskConirmAddMember")(standing)),
  /** Those who manage the group then confirm it. */
  askToAddMembers: (standing) => manages(standing) || !isRestricted(standing) || is("fMaskConirmAddMember")(standing),
  leave: (standing) => manages(standing) || !is("fMaskRobiddenQuitRoom")(standing),
  /** Switches, who is muted, who comes in, the members' order. */
  manage: manages,
  /** Administrators, and who is the next owner. */
  appoint: owns,
  dismiss: (standing) => owns(standing) && !isDepartment(standing),
  closeDepartmentGroup: (standing) => owns(standing) && isDepartment(standing),
} satisfies Record<string, Rule>;

export type GroupRight = keyof typeof RIGHTS;

/** Nobody may do anything in a group to which they do not belong. */
export function may(right: GroupRight, standing: GroupStanding | undefined): boolean {
  return standing !== undefined && RIGHTS[right](standing);
}

/** The owner removes everybody, administrators remove plain members. */
export function mayRemove(remover: GroupStanding["role"] | undefined, member: GroupStanding["role"]): boolean {
  return remover === "owner" ? member !== "owner" : remover === "administrator" && member === "member";
}

export function isNamedByManagers({ isOutside, size }: { isOutside: boolean; size: number }): boolean {
  return isOutside && size > NAMED_BY_ALL;
}
