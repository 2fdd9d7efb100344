/*
 * Turns users into sorted entries of a picker for one role. The member list tells who belongs to
 * the group and what role they have, the user records give names, types and companies. Whoever
 * cannot take the role is left out.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { Choice } from "../../../bridge/selectors.ts";
import { UserType } from "../../../common/codes/user.ts";
import { type NameOrder, userDisplayName } from "../../lib/conversation/userNames.ts";

/** The role for which members are picked. The picker uses the same numbers. */
export const PickedFor = { administrators: 1, muting: 2, owner: 3 } as const;
export type PickedFor = (typeof PickedFor)[keyof typeof PickedFor];

/** The members to pick from. Those who have the role already are shown, but cannot be changed. */
export function choicesFor(
  part: PickedFor,
  users: readonly UserRecord[],
  { memberList, creatorId }: Pick<ConversationRecord, "memberList" | "creatorId">,
  { order, isAllMuted }: { order: NameOrder; isAllMuted: boolean },
): Choice[] {
  const members = new Map(memberList.map((member) => [member.userId, member]));
  // Names are made once for each user, not at each comparison. The lookups below cannot miss,
  // since both go through the same users.
  const nameOf = new Map(users.map((user) => [user.userId, userDisplayName(user, order)]));
  // Compares by character codes, not by the rules of a language. Equal names keep their given
  // order.
  const compare = (a: string, b: string) => Number(a > b) - Number(a < b);
  return users
    .toSorted((a, b) => compare(nameOf.get(a.userId)!, nameOf.get(b.userId)!))
    .flatMap((userInfo): Choice[] => {
      const { userId, corpany, userType = UserType.kNormal } = userInfo;
      const member = members.get(userId);
      // The creator is left out for all three roles, and so are users who are not in the member
      // list.
      if (
        !member ||
        userType >= UserType.kApp ||
        member.isUserDeleted ||
        userInfo.isUserDeleted ||
        userId === creatorId
      )
        return [];
      const { isAdmin, gagType } = member;
      const choice = { id: userId, userId, userInfo };
      if (part === PickedFor.muting) {
        // While everybody is muted, gagType 2 is the role being given, so a member with 1 can
        // still be picked.
        return isAdmin ? [] : [{ ...choice, disabled: gagType === (isAllMuted ? 2 : 1) }];
      }
      // Stands after the branch for muting: people with a `corpany` can be muted, but not become
      // administrator or owner.
      if (corpany) return [];
      return [part === PickedFor.owner ? choice : { ...choice, isChecked: isAdmin, disabled: isAdmin }];
    });
}
