/*
 * Turns a group event into a sentence for one viewer, as a list of texts and user ids. A text that
 * comes with the event is used first; otherwise the content type leads to the sentences for
 * internal groups, external groups or administrators. These turn people into lists of parts, join
 * them, and let sentence put them where the translation wants them. An empty list means that there
 * is nothing to show.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { MemberCompany } from "../../../bridge/message.ts";
import type { GroupEvent } from "../../../bridge/pageMessage.ts";
import { ConversationInviteType } from "../../../common/codes/conversation.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { kMvCorpId, MESSENGER_NAME } from "../../../common/codes/user.ts";
import { isMaster } from "../conversation/rights.ts";
import { isDepartmentGroupConversation, isExternalConv } from "../conversation/rules.ts";
import type { Viewer } from "../conversation/userNames.ts";
import { t } from "../translator.ts";
import { capitalised } from "./plainText.ts";

/** People are given by their ids, so that a view can show their current names. */
export type SentencePart = string | { userId: UserId };
/**
 * Only the id is certain, because people who are known from invitees alone have no company
 * details.
 */
type Person = Pick<MemberCompany, "userId"> & Partial<MemberCompany>;

/**
 * Longer lists of members are cut here and end with 等. Lists of administrators are not cut.
 */
const MOST_PEOPLE = 20;

/** The sentence about a change in a group for this viewer. Nothing when there is nothing to say. */
export function groupEventLine(
  event: GroupEvent,
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
): SentencePart[] {
  // An event with its own text is not rebuilt from its people, whatever its type.
  if (event.controlContent) return [writtenSentence(event, conversation, viewer)];
  // The word for the viewer is the same at every position, so only the first part gets a capital:
  // "you invited" becomes "You invited", while "and you" stays. A leading id is left to the view.
  const [first, ...others] = sentenceOf(event, isExternalConv(conversation), viewer);
  if (first === undefined) return [];
  return [typeof first === "string" ? capitalised(first) : first, ...others];
}

/** Adds the companies of people whom the members may not know. */
function writtenSentence(
  { contentType, controlContent = "", inviteeCorps }: GroupEvent,
  conversation: ConversationRecord | undefined,
  viewer: Viewer,
): string {
  // The first person of the first company decides. An entry that is itself a person has no users
  // and adds no company.
  const [group] = inviteeCorps ?? [];
  const person = group && "users" in group ? group.users[0] : undefined;
  // A viewer without an id counts as not being the owner.
  const needsCompany =
    contentType === ContentType.kContentRoomTips &&
    !(viewer.user.userId && isMaster(conversation, viewer.user.userId)) &&
    !isDepartmentGroupConversation(conversation);
  // Number makes an id of "0" count as no company, whether it comes as text or as a number.
  const hasCompany =
    person?.corpanyName && Number(person.corpanyId) !== 0 && person.corpanyId !== viewer.user.corpanyId;
  return needsCompany && hasCompany ? t("{a}的{b}", { a: person.corpanyName, b: controlContent }) : controlContent;
}

function sentenceOf(event: GroupEvent, isExternal: boolean, viewer: Viewer): SentencePart[] {
  switch (event.contentType) {
    case ContentType.kCreateRoom:
    case ContentType.kAddRoomMember:
    case ContentType.kDeleteRoomMember:
      return isExternal ? externalSentence(event, viewer) : internalSentence(event, viewer);
    case ContentType.kRoomAdminModifyMessage:
      return adminSentence(event, isExternal, viewer);
    default:
      return [];
  }
}

function internalSentence(event: GroupEvent, viewer: Viewer): SentencePart[] {
  const { contentType, sender, originUidOfSConv: origin, conversationInviteType } = event;
  const isCreated = contentType === ContentType.kCreateRoom;
  // When a chat of two grows into a group, the other person was there already, so he is not among
  // the invited: invitees "3;2" with origin 3 leave only 2. This precedes the check for nobody, so
  // an event with the origin alone gives no sentence.
  const people = peopleOf(event).filter(({ userId }) => !isCreated || userId !== origin);
  if (people.length === 0) return [];
  const a = [nameOf(sender, viewer)];
  const b = internalList(people, viewer);
  if (contentType === ContentType.kDeleteRoomMember) return sentence("{a}将{b}移出了群聊", { a, b });
  // A viewer who is the origin himself reads the plain invitation below, in which he does not
  // appear.
  if (isCreated && origin && origin !== viewer.user.userId) {
    return sentence("{a}邀请{b}加入了和{c}的聊天", { a, b, c: [{ userId: origin }] });
  }
  // Those who joined become the subject, so their list fills {a} and the sender is not named.
  const isByCode = !isCreated && conversationInviteType === ConversationInviteType.kRoomQrcode;
  return isByCode ? sentence("{a}通过扫描二维码加入了群聊", { a: b }) : sentence("{a}邀请{b}加入了群聊", { a, b });
}

function externalSentence(event: GroupEvent, viewer: Viewer): SentencePart[] {
  const { contentType, sender, senderCorpanyId: corpanyId, senderCorpanyName: corpanyName } = event;
  const people = peopleOf(event);
  if (people.length === 0) return [];
  const a = withCompany({ userId: sender, corpanyId, corpanyName }, viewer);
  const b = companyList(people, viewer);
  if (contentType === ContentType.kDeleteRoomMember) {
    // The sender is named without a company here, even if the event brings one.
    return sentence("{a}将{b}移出了外部群聊", { a: [nameOf(sender, viewer)], b });
  }
  // The way of joining counts only for added members, so a new group always gets the sentence
  // about an invitation.
  const way = contentType === ContentType.kAddRoomMember ? event.conversationInviteType : undefined;
  if (way === ConversationInviteType.kMivoraH5) return [];
  if (way !== ConversationInviteType.kRoomQrcode) return sentence("{a}邀请{b}加入了外部群聊", { a, b });
  // The list is not empty at this point; otherwise every would be true for nobody.
  const isOnlyViewer = people.every(({ userId }) => userId === viewer.user.userId);
  if (isOnlyViewer) return [t("你通过扫描二维码加入了外部群聊")];
  // The roles are swapped: those who joined fill {a}, and the sender, who shared the code, fills
  // {b}.
  return sentence("{a}通过扫描{b}分享的二维码加入了外部群聊", { a: b, b: a });
}

function adminSentence({ modifyAdminInfo }: GroupEvent, isExternal: boolean, viewer: Viewer): SentencePart[] {
  if (!modifyAdminInfo) return [];
  const { adminList, cmdType, masterId } = modifyAdminInfo;
  const isAdded = cmdType === 0;
  const names = adminList.map((id) => [isExternal ? { userId: id } : nameOf(id, viewer)]);
  const a = isExternal ? joined(names, t("和")) : joined(names);
  // The owner is checked first, so he reads the sentence without a subject even if he is in the
  // list himself. Next come the people concerned, and then everybody else.
  if (masterId === viewer.user.userId) {
    return sentence(isAdded ? "已将{a}添加为群管理员" : "已将{a}从群管理员中移除", { a });
  }
  if (adminList.some((id) => id === viewer.user.userId)) {
    const owner = [nameOf(masterId, viewer)];
    return sentence(isAdded ? "你已被群主{a}设置为群管理员" : "你已被群主{a}从群管理员中移除", { a: owner });
  }
  return sentence(isAdded ? "{a}已被添加为群管理员" : "{a}从群管理员中被移除", { a });
}

/** Room tips list people by company, but are not used here. */
function peopleOf({ contentType, invitees, inviteeCorps = [] }: GroupEvent): Person[] {
  const companies = inviteeCorps.filter((entry) => "userId" in entry);
  // Removals take their people from inviteeCorps alone. The filter drops the empty pieces that
  // split leaves, so an empty invitees falls back to the companies too.
  const ids = contentType === ContentType.kDeleteRoomMember ? [] : (invitees?.split(";").filter(Boolean) ?? []);
  if (ids.length === 0) return companies;
  // The order of invitees is kept, and a matching company entry only adds details. An id without
  // one stays in the list.
  return (ids as UserId[]).map((userId) => companies.find((person) => person.userId === userId) ?? { userId });
}

/**
 * A string as the result also marks the person as the viewer, and withCompany depends on that.
 */
function nameOf(userId: UserId, viewer: Viewer): SentencePart {
  return userId === viewer.user.userId ? t("你") : { userId };
}

function withCompany({ userId, corpanyId, corpanyName }: Person, viewer: Viewer): SentencePart[] {
  const name = nameOf(userId, viewer);
  const company = corpanyId === kMvCorpId ? MESSENGER_NAME : corpanyName;
  // A missing company id counts as a colleague, so no company is claimed for such a person.
  const isColleague = typeof name === "string" || !corpanyId || corpanyId === viewer.user.corpanyId;
  return isColleague || !company ? [name] : sentence("来自{a}的{b}", { a: [company], b: [name] });
}

function internalList(people: Person[], viewer: Viewer): SentencePart[] {
  // The list is cut before the viewer is moved, so a viewer after the twentieth place is not
  // shown.
  const shown = viewerLast(people.slice(0, MOST_PEOPLE), viewer);
  const isWithViewer = shown.at(-1)?.userId === viewer.user.userId;
  const names = shown.map(({ userId }) => [nameOf(userId, viewer)]);
  return [...joined(names, isWithViewer ? t("和") : undefined), ...othersAfter(people)];
}

/** Lists people of the same company together. */
function companyList(people: Person[], viewer: Viewer): SentencePart[] {
  // Sorting precedes the cut and so decides who is shown. People without a company name come last,
  // and toSorted leaves the given list unchanged.
  const byCompany = people.toSorted((a, b) => (b.corpanyName ?? "").localeCompare(a.corpanyName ?? ""));
  const names = viewerLast(byCompany.slice(0, MOST_PEOPLE), viewer).map((person) => withCompany(person, viewer));
  return [...joined(names, t("和")), ...othersAfter(people)];
}

function viewerLast(people: Person[], { user }: Viewer): Person[] {
  const isViewer = ({ userId }: Person) => userId === user.userId;
  return [...people.filter((person) => !isViewer(person)), ...people.filter(isViewer)];
}

/**
 * Expects the full list and not the cut one. Exactly twenty people get no 等.
 */
function othersAfter(people: Person[]): SentencePart[] {
  return people.length > MOST_PEOPLE ? [t("等")] : [];
}

/**
 * A name can consist of several parts, so each one is a list. Three names with 和 become A、B和C, and
 * a single name gets no separator. Passing undefined gives 、 throughout.
 */
function joined(names: SentencePart[][], beforeLast = t("、")): SentencePart[] {
  return names.flatMap((name, at) => {
    if (at === 0) return name;
    return [at === names.length - 1 ? beforeLast : t("、"), ...name];
  });
}

/** The position of people in the sentence depends on the language. */
function sentence(key: string, people: Record<string, SentencePart[]>): SentencePart[] {
  // Each place is filled with its own mark, {a} with "{a}", so the marks survive the translation
  // and show where people belong.
  const places = Object.fromEntries(Object.keys(people).map((name) => [name, `{${name}}`]));
  // The group in the pattern keeps the names of the marks at odd positions: "{a}将{b}移出了群聊" gives
  // "", "a", "将", "b", "移出了群聊".
  const parts = t(key, places).split(/\{(\w+)\}/);
  // Empty texts are dropped, so the first part is the real beginning of the sentence, which
  // groupEventLine needs for the capital.
  return parts.flatMap((part, at) => (at % 2 ? (people[part] ?? []) : part || []));
}
