import type { ConversationInRow, MemberInRow } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { ConversationType } from "../../../common/codes/conversation.ts";
import { UserType } from "../../../common/codes/user.ts";
import { getAppAvatarSync } from "../../lib/conversation/avatars.ts";
import { conversationKind, isMvNotiConv } from "../../lib/conversation/rules.ts";

/** A person with their picture, or a picture of the client with an icon that can replace it. */
export type Tile = { userId: UserId } | { picture: string; iconUrl?: string };

const MOST_TILES = 9;
const GROUP = "static/image/contact/icon_avatar_group_normal.svg";
const NOBODY = "static/image/contact/icon_default.png";
const APPLICATION = "static/image/avatar/icon_default_avatar_openapi@2x.png";
const MEETING = "static/image/voip/icon_conv_meeting.svg";

/** The parts of a conversation's picture: its people, or the sign of an application. */
export function avatarTiles(conversation: ConversationInRow, me: UserId | undefined, appIcon?: string): Tile[] {
  const { memberList = [], titleIdList = [], iconUrl, appInfo } = conversation;
  const people = memberList.filter(({ userType }) => userType < UserType.kApp);
  switch (conversationKind(conversation)) {
    case ConversationType.Single: {
      if (isMvNotiConv(conversation)) break;
      const isAlone = memberList.every(({ userId }) => userId === me);
      return orPicture(tilesOf(people.filter(({ userId }) => isAlone || userId !== me)), NOBODY);
    }
    case ConversationType.Group:
      // Whoever is the only one left knows a group without a name by those who were there.
      if (memberList.length <= 1 && titleIdList.length > 1) return tilesOf(titleIdList.map((userId) => ({ userId })));
      return orPicture(tilesOf(people.filter(({ isUserDeleted }) => !isUserDeleted)), GROUP);
    case ConversationType.AppFolder:
      return [{ picture: APPLICATION }];
    case ConversationType.Meeting:
      return [{ picture: MEETING, iconUrl: appInfo?.iconUrl || appIcon }];
  }
  return [{ picture: getAppAvatarSync(conversation) ?? APPLICATION, iconUrl: iconUrl || appInfo?.iconUrl || appIcon }];
}

const tilesOf = (members: readonly Pick<MemberInRow, "userId">[]): Tile[] =>
  members.slice(0, MOST_TILES).map(({ userId }) => ({ userId }));

const orPicture = (tiles: Tile[], picture: string): Tile[] => (tiles.length > 0 ? tiles : [{ picture }]);

/** Two in each row for up to four tiles, otherwise three. The incomplete row is the first. */
export function tileRows<Item>(tiles: readonly Item[]): Item[][] {
  const width = tiles.length > 4 ? 3 : 2;
  const first = tiles.length % width || width;
  const rows = [tiles.slice(0, first)];
  for (let at = first; at < tiles.length; at += width) rows.push(tiles.slice(at, at + width));
  return rows.map((row) => [...row]);
}
