import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { LANGUAGES } from "../../../common/texts.ts";
import { isMeetingMsg } from "../message/kinds.ts";
import { getTextLen } from "../message/plainText.ts";
import { i18n, t } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { isExternalConv, isGroupModifyNicknameEnabled } from "./rules.ts";

/** The organisation's rule for the order of names. */
export interface NameOrder {
  /** Off until the rule is known. */
  isEnglishNameFirst: boolean;
}

/** The person for whom names are shown. */
export interface Viewer extends NameOrder {
  user: Partial<UserRecord>;
}

type Person = Partial<UserRecord> | undefined;

/** Of some people of other companies only the end of the real name is visible. */
const isMasked = (realName: string) => realName.includes("*");

// Names everywhere

/** The viewer's own name for a person comes first, then the nickname in the group, then the person's names. */
export function userDisplayName(user: Person, order: NameOrder, nickname = ""): string {
  return user?.remarkName || nickname || fomateName(user, order);
}

/** Both names, as in "Ann(安)". */
export function fomateName(user: Person, { isEnglishNameFirst }: NameOrder): string {
  if (!user) return "";
  if (user.isExternal) return externalName_main(user) ?? "";
  const names = [user.name, user.isHideEnglishName ? "" : user.englishName];
  const [first, second] = (isEnglishNameFirst ? names.reverse() : names).filter(Boolean);
  return second ? `${first}(${second})` : (first ?? "");
}

/** Only one of the names. */
export function justGetName(user: Person, order: NameOrder): string {
  return user?.remarkName || latinName(user) || getTitleName(user, order);
}

/** The name without the viewer's own one, as in records of meetings. */
export const readableName = (user: Person): string => latinName(user) || user?.name || "";

/**
 * Where there is room for one name only, people get the one that they can read. Empty if that is none in particular. People
 * of other companies go by the name that was verified.
 */
export function latinName(user: Person): string {
  const isWanted = LANGUAGES[i18n.locale].hasLatinNames && !user?.isExternal && !user?.isHideEnglishName;
  return (isWanted && user?.englishName) || "";
}

export function externalName_main(user: Person): string | undefined {
  if (!user?.isExternal) return undefined;
  const { realName = "", name = "", englishName = "" } = user;
  return (!isMasked(realName) && realName) || name || englishName;
}

export function externalName_sub(user: Person): string {
  const realName = user?.realName || user?.saasRealName || "";
  return isMasked(realName) ? t("实名：{a}", { a: realName }) : "";
}

// On a person's card

export function getTitleName(user: Person, { isEnglishNameFirst }: NameOrder): string {
  if (!user) return "";
  return externalName_main(user) ?? ((isEnglishNameFirst && user.englishName) || user.name || "");
}

/** The second line of the card: the name that the first line does not show. */
export function getSubTitleName(user: Person, order: NameOrder): string {
  if (!user) return "";
  if (user.remarkName) return fomateName(user, order);
  if (user.isExternal) return externalName_sub(user);
  return (order.isEnglishNameFirst ? user.englishName && user.name : user.englishName) || "";
}

/** The real name, masked except for its last character. */
export function limitName(user: Person): string {
  const realName = user?.realName ?? "";
  return isMasked(realName) ? realName : realName.replace(/.(?=.)/gsu, "*");
}

export function getNameEllips(name: string, description = ""): boolean {
  const [nameWidth, width] = [getTextLen(name), getTextLen(description)];
  if (nameWidth < 10) return false;
  return !description || width < nameWidth * 2 || width + nameWidth <= 20;
}

export function getDescEllips(name: string, description: string): boolean {
  return Boolean(name && description) && (getTextLen(description) > 10 || !getNameEllips(name, description));
}

// In directories and searches

export function getNodeName(
  node: { userId?: UserId; userInfo?: Partial<UserRecord>; name?: string } | undefined,
  order: NameOrder,
  nickname?: string,
): string {
  return (node?.userId ? userDisplayName(node.userInfo, order, nickname) : node?.name) ?? "";
}

export function userDisplayNameBySearch(user: Person): string {
  if (!user) return "";
  const { remarkName, realName = "", englishName, name = "" } = user;
  return remarkName || (!isMasked(realName) && realName) || englishName || name;
}

// In a conversation

/** Between companies the nicknames in the group are used. */
function hasNicknames(conversation: ConversationInRow | undefined): boolean {
  return isExternalConv(conversation) || isGroupModifyNicknameEnabled(conversation);
}

export function nickNameInConv(conversation: ConversationInRow | undefined, userId: UserId | undefined): string {
  return conversation?.memberList?.find((member) => member.userId === userId)?.nickName ?? "";
}

interface ShownIn {
  conversation?: ConversationInRow;
  /** If it is left out, the conversation decides. */
  useNickname?: boolean;
  /** Only one of the names. */
  plain?: boolean;
}

/** The nickname is taken from the record's `nickName`, which `inConversation` sets. */
export function userShowName(
  user: Person,
  order: NameOrder,
  { conversation, useNickname = hasNicknames(conversation), plain = false }: ShownIn = {},
): string {
  if (!user) return "";
  const nickname = useNickname && user.nickName;
  return user.remarkName || nickname || (plain ? justGetName(user, order) : userDisplayName(user, order));
}

/** A copy, because the same person has other nicknames in other groups. */
export function inConversation<User extends Partial<UserRecord>>(user: User, conversation?: ConversationInRow): User {
  return { ...user, nickName: nickNameInConv(conversation, user.userId) };
}

/** For rows and lines. People who have left the company have the name of their record. */
export function nameInConversation(
  user: Person,
  order: NameOrder,
  conversation: ConversationInRow | undefined,
  plain = false,
): string {
  if (!user || user.isUserDeleted) return user?.name ?? "";
  return userShowName(inConversation(user, conversation), order, { conversation, plain });
}

/** Everybody reads a mention, so the writer's own name for the person is not used. */
export function getAtName(user: Person, order: NameOrder, conversation?: ConversationInRow): string {
  const nickname = hasNicknames(conversation) && nickNameInConv(conversation, user?.userId);
  return nickname || fomateName(user, order);
}

export function messageSendName(
  message: Partial<PageMessage>,
  conversation: ConversationInRow | undefined,
  viewer: Viewer,
): string {
  if (isMeetingMsg(message)) return t("会议");
  const { sender, sendUser, senderName = "" } = message;
  if (!sendUser && !sender) return senderName;
  const isOwn = sender !== undefined && sender === viewer.user.userId;
  const user = isOwn ? viewer.user : (sendUser ?? (sender && userPool.getCachedByUserId(sender)));
  return user ? userShowName(inConversation(user, conversation), viewer, { conversation }) : "";
}
