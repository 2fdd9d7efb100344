import type { UserId } from "../../bridge/ids.ts";
import type { ControlContent, MemberCompany, MembersContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Reader } from "../data/database.ts";

/** A line about people who were added or removed. Pages write the sentence, with the names of that moment. */
export function membersLine(
  organisation: Reader,
  contentType: MembersContent["contentType"],
  userIds: readonly UserId[],
  more: Partial<MembersContent> = {},
): MembersContent {
  return {
    contentType,
    controlContent: "",
    invitees: userIds.join(";"),
    inviteeCorps: companiesOf(organisation, userIds),
    conversationInvite: 0,
    ...more,
  };
}

/** A line about something that the managers of a group have done. Pages expect its people sorted by company. */
export function tipLine(organisation: Reader, userIds: readonly UserId[] = []): ControlContent {
  const byCompany = Map.groupBy(companiesOf(organisation, userIds), ({ corpanyId }) => corpanyId);
  const inviteeCorps = [...byCompany.values()].map((users) => ({ users }));
  return { contentType: ContentType.kContentRoomTips, controlContent: "", inviteeCorps };
}

function companiesOf(organisation: Reader, userIds: readonly UserId[]): MemberCompany[] {
  return organisation.rows<MemberCompany>`
    SELECT people.id AS userId, companies.id AS corpanyId, short_name AS corpanyName
    FROM json_each(${JSON.stringify(userIds)}) AS asked
    CROSS JOIN people ON people.id = asked.value JOIN companies ON companies.id = company ORDER BY asked.key`;
}
