/*
 * Checks message content of unknown shape and rebuilds it from the fields that belong to its kind.
 * `readContent` takes the kind from `contentType`, finds the form for it in a table and lets that
 * form read the rest; whatever does not fit ends in `Unfit`. Forwarded records go through the same
 * table again for each message in them, so they may be nested. The recursion sets no limit itself:
 * checking.ts measures the depth before it calls in here.
 */
import type { UserId } from "../../bridge/ids.ts";
import type {
  ForwardedMessage,
  ForwardedOrigin,
  ForwardedRecord,
  MemberCompany,
  MembersContent,
  MessageContent,
  TextItem,
} from "../../bridge/message.ts";
import { ContentType as Kind } from "../../common/codes/message.ts";
import { isTooLong } from "../../common/messageLength.ts";
import { amount, type Form, fieldsOf, list, number, oneOf, optional, record, text, truth, Unfit } from "../forms.ts";
import { plainName } from "../names.ts";
import { withOwnPaths } from "./ownPaths.ts";

/**
 * Being an `Unfit`, it is caught wherever that is. `checked` therefore has to ask for `TooLong`
 * first to tell the sender that the text is too long, while `readableContent` treats both alike
 * and yields unreadable content.
 */
export class TooLong extends Unfit {}

/**
 * Picks the member of a union that covers the kind `Of`, without its `contentType`. The condition
 * is applied to each member separately, and those that do not match become `never` and vanish. It
 * asks whether `Of` extends the member's kinds, not whether they are equal, because one member may
 * stand for several kinds.
 */
type FieldsOf<Content, Of> = Content extends { contentType: infer Kinds }
  ? Of extends Kinds
    ? Omit<Content, "contentType">
    : never
  : never;

/** The form of each kind of message. */
type Forms = { [Of in MessageContent["contentType"]]: Form<FieldsOf<MessageContent, Of>> };

/** For visible texts such as titles. Texts that only the code of a page uses may be longer. */
const words = text(4000);
/**
 * The length is checked on the name as given, before `plainName` changes it.
 */
const name: Form<string> = (given) => plainName(words(given));
const anyText = text();
const person = text<UserId>(100);
/** An emoticon: its name in square brackets, or an emoji. */
const face = text(16);
/**
 * Limit for one text in code units. It is higher than that for letters, because spaces at the end and mentions are not
 * counted as letters.
 */
const MOST_UNITS = 10_000;

/**
 * Gives back exactly one field, by the first key found: an item with both `text` and `emotion`
 * keeps only its text.
 */
const textItem: Form<TextItem> = (given) => {
  const fields = fieldsOf(given);
  if ("text" in fields) return { text: anyText(fields.text) };
  // Whatever has neither key is read as a mention, so an item with none of the three hands
  // undefined to `person`.
  return "emotion" in fields ? { emotion: face(fields.emotion) } : { atUserId: person(fields.atUserId) };
};

const writing: Form<{ richMessage: TextItem[] }> = (given) => {
  const richMessage = list(textItem)(fieldsOf(given).richMessage);
  // Only an empty list is refused here. A list with one empty text gets past this step.
  if (richMessage.length === 0) throw new Unfit();
  const texts = richMessage.flatMap((item) => ("text" in item ? item.text : []));
  const faces = richMessage.filter((item) => "emotion" in item).length;
  // The sum starts at the number of items that are no texts, so each emoticon or mention counts as
  // one unit. "Hi" with an emoticon and a mention gives 3 - 1 = 2 at the start and 4 in all.
  const units = texts.reduce((sum, { length }) => sum + length, richMessage.length - texts.length);
  // Two limits apply: exactly 10,000 units still pass the first, while `isTooLong` counts in its
  // own way and is told of emoticons but not of mentions.
  if (units > MOST_UNITS || isTooLong(texts, faces)) throw new TooLong();
  return { richMessage };
};

/**
 * Used for four kinds in the table below. The number in the type only selects the member of the
 * union whose fields these are.
 */
const picture = record<FieldsOf<MessageContent, 1>>({
  url: anyText,
  path: anyText,
  name: words,
  size: amount,
  width: amount,
  height: amount,
});

const file = record<FieldsOf<MessageContent, 3>>({
  fileId: anyText,
  url: anyText,
  name,
  path: anyText,
  size: amount,
  fileState: number,
  isFileExpired: truth,
  onlyOnlinePreview: truth,
  canOnlinePreview: truth,
});

/**
 * Shared by the cards that ask for access to a document or a disk. Keys in snake case stand beside
 * others in camel case because they have to equal those of the bridge type.
 */
const taskCard = record<FieldsOf<MessageContent, 525>>({
  taskId: anyText,
  vid: person,
  imageUrl: anyText,
  title: words,
  description: words,
  reason: words,
  approveText: words,
  finishInfo: words,
  menus: list(record({ key: anyText, text: words })),
  buttons: list(record({ name: words, key: anyText, mobile_name: words, is_reject: truth })),
  isFinish: truth,
  isReject: truth,
  extraInfo: record({
    image_url: anyText,
    title: words,
    detailItems: list(record({ key: words, value: words, jumpUrl: anyText })),
  }),
});

const accessReply = record<FieldsOf<MessageContent, 526>>({
  row1: words,
  row2: words,
  row3: words,
  doc_url: anyText,
  name,
  icon_url: anyText,
  cabora: record({ storeId: anyText }),
  fileId: anyText,
  size: amount,
});

/**
 * Seven kinds of meeting card share this form. Entries of `attach_list` are passed on as they
 * come; only the list around them is checked.
 */
const meeting = record<FieldsOf<MessageContent, 95>>({
  meetingId: anyText,
  meetingTitle: words,
  theme: words,
  creator: words,
  creatorId: person,
  creatorAvatorUrl: anyText,
  remark: words,
  isVideo: truth,
  meetingBeginTime: number,
  meetingEndTime: number,
  meetingMembers: list(record({ memberId: person, memberName: words, memberFlag: number })),
  meetingMvIdList: list(anyText),
  attach_list: list((given) => given),
  meetingStatus: number,
  meetingAppoingType: number,
});

const line = record({ controlContent: words });
/**
 * Also used for room tips, where such a list sits one level deeper, under `users`.
 */
const companies = list(record<MemberCompany>({ userId: person, corpanyId: anyText, corpanyName: words }));
const members = record<Omit<MembersContent, "contentType">>({
  // Ignores what was given, so a wrong value in this field can neither be stored nor make the
  // message unfit.
  controlContent: () => "",
  invitees: anyText,
  inviteeCorps: companies,
  conversationInvite: number,
  isShareHistoryMsg: optional(truth),
  singleConversationId: optional(text()),
  originUidOfSConv: optional(person),
});

/**
 * The fields that each message in a record has, whatever its kind. `type` is only checked to be a
 * number here; `forwarded` decides whether there is a form for it.
 */
const origin = record<ForwardedOrigin>({
  type: number,
  time: number,
  sender: person,
  uin: anyText,
  saasUin: anyText,
  from: words,
  name: words,
  corpanyId: anyText,
  corpanyName: words,
  conversationId: text(),
  avatarUrl: anyText,
  showConvNickName: truth,
  netStatus: number,
});

/**
 * Uses `isUnknown` and the table, which are defined further down. That works because it is first
 * called after the whole module has been loaded.
 */
const forwarded: Form<ForwardedMessage> = (given) => {
  const said = origin(given);
  // A kind from a newer client becomes unsupported, so one such message does not spoil the whole
  // record. A negative or fractional number is not replaced, and `fieldsOfKind` then throws for
  // the entire record.
  const type = isUnknown(said.type) ? Kind.UNSUPPORTED : said.type;
  // Order matters: fields of the origin win over fields of the same name in the content, such as
  // the `name` of a file, and `type` comes last so that a replaced kind is not overwritten by the
  // number given.
  return { ...withOwnPaths(fieldsOfKind(type, given)), ...said, type };
};

/**
 * Closes the circle: a message in the list may itself be a record and come back here. Each record
 * adds three levels, so the limit of 60 in checking.ts allows about twenty inside each other.
 */
const forwardedRecord = record<FieldsOf<MessageContent, 4>>({
  forwardMessage: record<Omit<ForwardedRecord, "leftOut">>({
    title: words,
    count: amount,
    isShareHistory: truth,
    messages: list(forwarded),
  }),
});

/**
 * The type demands an entry for every kind in `MessageContent`, so a kind added to the bridge does
 * not compile until it has a form here. `messageKinds` and `isUnknown` follow from the keys.
 */
const forms: Forms = {
  [Kind.TEXT]: writing,
  [Kind.RICH_TEXT]: writing,
  [Kind.IMAGE]: picture,
  [Kind.CONTENT_IMAGEE]: picture,
  [Kind.CONTENT_IMAGE_CDN]: picture,
  [Kind.MV_IMAGE]: picture,
  [Kind.FILE]: file,
  [Kind.CONTENT_FLODER]: file,
  [Kind.kContentFileP2P]: file,
  [Kind.MV_FILE]: file,
  [Kind.VIDEO]: record({
    videoId: anyText,
    url: anyText,
    previewImgUrl: anyText,
    name: words,
    path: anyText,
    videoDuration: amount,
    videoWidth: amount,
    videoHeight: amount,
    size: amount,
  }),
  [Kind.VOICE]: record({ voiceTime: amount, url: anyText, fileId: anyText }),
  [Kind.EMOTION]: record({
    emotionUrl: anyText,
    emotionDescription: words,
    emotionGroupId: anyText,
    width: amount,
    height: amount,
  }),
  [Kind.LOCATION]: record({ title: words, address: words, latitude: number, longitude: number, zoom: number }),
  [Kind.LINK]: record({
    title: words,
    description: words,
    url: anyText,
    previewImageUrl: anyText,
    // The document service adds fields of its own, which are returned to it unchanged.
    notaro: optional((given) => ({
      ...fieldsOf(given),
      ...record({ documentType: number, documentId: optional(anyText), mainid: anyText, mainidDesc: words })(given),
    })),
  }),
  [Kind.FORWARD]: forwardedRecord,
  [Kind.MVFORWARD]: forwardedRecord,
  [Kind.kContentFileQZTARNZoqDisk]: record({
    cabora: record({ storeId: anyText, encryKey: anyText }),
    name,
    size: amount,
    fileId: anyText,
  }),
  [Kind.PersonalCard]: record({
    vid: person,
    name: words,
    englishName: words,
    corpName: words,
    job: words,
    imageUrl: anyText,
    isExternal: truth,
  }),
  [Kind.kPVMergeSingleMsg]: record({ word: words, inviteType: number, recordType: oneOf(1, 2, 3, 4, 5) }),
  [Kind.APPNEWS]: record({
    articles: list(record({ title: words, content: words, url: anyText, previewImageUrl: anyText, uniqid: anyText })),
  }),
  [Kind.APP_TEXT_CARD]: record({ title: words, description: words, url: anyText, btnText: words }),
  [Kind.ADMIN]: record({ messageType: number, title: words, description: words, url: anyText, loginType: anyText }),
  [Kind.kDocPermissionApplyCard]: taskCard,
  [Kind.kDiskPermissionApplyCard]: taskCard,
  [Kind.kDocPermissionReplyCard]: accessReply,
  [Kind.kDiskPermissionReplyCard]: accessReply,
  [Kind.kZOQCloudDiskMessageV2]: record({
    cabora: record({ row1: words, row2: words, row3: words, fileId: anyText, spaceId: anyText, destId: anyText }),
  }),
  [Kind.kDocAssistantAtCard]: record({
    vid: person,
    userName: words,
    userAvator: anyText,
    title: words,
    content: words,
    docUrl: anyText,
  }),
  [Kind.kVoipMeetingTextCard]: meeting,
  [Kind.kVoipMeetingMisscallCard]: meeting,
  [Kind.kVoipTovanaTextCard]: meeting,
  [Kind.kVoipTovanaMisscallCard]: meeting,
  [Kind.kVoipMeetingVideoTextCard]: meeting,
  [Kind.kVoipMeetingVideoMisscallCard]: meeting,
  [Kind.kVoipMeetingAttach]: meeting,
  [Kind.kPersonalFormMeetingStartNow]: record({ meetingId: anyText, msg: words, imageUrl: anyText }),
  [Kind.kContentEmergency]: record({
    mainTitle: words,
    mainDesc: words,
    cardImageUrl: anyText,
    cardImageRatio: amount,
    imageTextArea: record({ imageUrl: anyText, title: words, desc: words, type: number, url: anyText }),
    verticalContentList: list(record({ title: words, desc: words })),
    horizontalContentList: list(record({ keyName: words, value: words, type: number, url: anyText })),
    jumpList: list(record({ title: words, url: anyText })),
    cardAction: record({ type: number, url: anyText }),
  }),
  [Kind.kChatPermissionsApply]: record({
    applyUserId: person,
    applyTitle: words,
    applyContent: words,
    applyState: oneOf(0, 1),
  }),
  [Kind.kContentCloudServiceOpenTips]: record({ tipsType: words, tipsTitle: words }),
  [Kind.BRIX_TEAM]: record({
    messageType: number,
    content: words,
    hasDeviceInfo: truth,
    title: words,
    applyName: words,
    deviceName: words,
    osVersion: words,
    reason: words,
    state: number,
    vid: person,
    id: anyText,
  }),
  // Only phones open these, so nothing of them is read here.
  [Kind.kMinProgrameShareMsg]: record({}),
  [Kind.UNSUPPORTED]: record({}),
  // It has an entry so that `isUnknown` does not take it for a newer kind and turn it into an
  // unsupported one. Since it throws, nobody can send such content, and `readableContent` yields
  // unreadable content once more.
  [Kind.UNREADABLE]: () => {
    throw new Unfit();
  },

  [Kind.kChangeRoomName]: line,
  [Kind.kKickMember]: line,
  [Kind.kExitRoom]: line,
  [Kind.kContentRoomDismissGeneral]: line,
  [Kind.kAgreeChatPermissionsApplyNotify]: line,
  [Kind.kApprovedChatPermissionsApplyNotify]: line,
  [Kind.kYouHaveNotChatPermissionsToSendMessage]: line,
  [Kind.kAddFriendTips]: line,
  [Kind.kRedPacket]: line,
  [Kind.kMchRedPacketMsg]: line,
  [Kind.kAddRoomMember]: members,
  [Kind.kDeleteRoomMember]: members,
  [Kind.kCreateRoom]: members,
  [Kind.kPVMergeMultiMsg]: record({ controlContent: words, word: words }),
  [Kind.kContentTextControl]: record({
    controlContent: words,
    controlType: number,
    linkText: words,
    extraContent: anyText,
  }),
  [Kind.kContentRoomTips]: record({ controlContent: words, inviteeCorps: list(record({ users: companies })) }),
  [Kind.kContentRoomConfirmMsg]: record({
    controlContent: words,
    confirmAddMemberMessageInfo: record({ fromvid: person, memberList: list(person), reason: words }),
    ticket: anyText,
  }),
  [Kind.kRoomAdminModifyMessage]: record({
    controlContent: words,
    modifyAdminInfo: record({ adminList: list(person), cmdType: number, masterId: person }),
  }),
};

/** Every kind of message that there can be in a conversation. */
export const messageKinds = Object.keys(forms).map(Number) as MessageContent["contentType"][];

/**
 * Keys of an object are strings, so they are turned back into numbers. A map does not convert what
 * it is asked for: a `contentType` of "1" as a string finds nothing, and neither do names that
 * every object inherits.
 */
const formOfKind = new Map<unknown, Form<object>>(Object.entries(forms).map(([kind, form]) => [Number(kind), form]));

/** A newer client may have sent a kind that has no form here. What is no number of a kind at all is malformed. */
export const isUnknown = (kind: unknown): boolean =>
  Number.isSafeInteger(kind) && Number(kind) >= 0 && !formOfKind.has(kind);

function fieldsOfKind(kind: unknown, given: unknown): object {
  const form = formOfKind.get(kind);
  // Reached for newer kinds too, so sending one is refused. Readers that tolerate them,
  // `readableContent` and `forwarded`, put the unsupported kind in place before they get here.
  if (!form) throw new Unfit();
  return form(given);
}

/** Throws `Unfit` if it is no valid content of a message. */
export function readContent(given: unknown): MessageContent {
  const { contentType } = fieldsOf(given);
  // The forms leave out `contentType`, so it is added again. The cast is needed because the map no
  // longer knows which fields belong to which kind.
  return { ...fieldsOfKind(contentType, given), contentType } as MessageContent;
}
