import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import * as is from "../../../lib/message/kinds.ts";
import AccessReplyCard from "./AccessReplyCard.vue";
import AccessRequestCard from "./AccessRequestCard.vue";
import AdminCard from "./AdminCard.vue";
import AppTextCard from "./AppTextCard.vue";
import ArticleCard from "./ArticleCard.vue";
import AuthorisationCard from "./AuthorisationCard.vue";
import BriefCard from "./BriefCard.vue";
import CallCard from "./CallCard.vue";
import ChatApplicationCard from "./ChatApplicationCard.vue";
import ContactCard from "./ContactCard.vue";
import type { CardProps } from "./contract.ts";
import DocumentCard from "./DocumentCard.vue";
import DocumentMentionCard from "./DocumentMentionCard.vue";
import DriveNoticeCard from "./DriveNoticeCard.vue";
import EmergencyCard from "./EmergencyCard.vue";
import FileCard from "./FileCard.vue";
import LinkCard from "./LinkCard.vue";
import MeetingCard from "./MeetingCard.vue";
import MeetingInviteCard from "./MeetingInviteCard.vue";
import MiniProgramCard from "./MiniProgramCard.vue";
import PictureCard from "./PictureCard.vue";
import PlaceCard from "./PlaceCard.vue";
import RecordCard from "./RecordCard.vue";
import SystemCard from "./SystemCard.vue";
import TextCard from "./TextCard.vue";
import VideoCard from "./VideoCard.vue";
import VoiceCard from "./VoiceCard.vue";

type Card = new () => { $props: CardProps };

/**
 * The card for each kind of message. The first rule that matches counts. The cards are part of the page's main bundle,
 * because a card loaded later would change its height and move the messages. What a card opens is loaded on demand.
 */
const CARDS: [rule: is.MessageRule, card: Card][] = [
  [is.isTextMsg, TextCard],
  [is.isImageMsg, PictureCard],
  [is.isStickerMsg, PictureCard],
  [is.isFileMsg, FileCard],
  [is.isCaboraFileMsg, FileCard],
  [is.isVideoMsg, VideoCard],
  [is.isVoiceMsg, VoiceCard],
  [is.isCommunicationMsg, CallCard],
  [is.isLinkMsg, LinkCard],
  [is.isLocationMsg, PlaceCard],
  [is.isForwardMsg, RecordCard],
  [is.isMinProgrameShareMsg, MiniProgramCard],
  [is.isChatApplyMsg, ChatApplicationCard],
  [is.isPersonalCardMsg, ContactCard],
  [is.isCloudServiceAuthMsg, AuthorisationCard],
  [is.isArticleMsg, ArticleCard],
  [is.isAppTextCardMsg, AppTextCard],
  [is.isAdminMsg, AdminCard],
  [is.isEmergencyMsg, EmergencyCard],
  [is.isBRIXTeamMsg, SystemCard],
  [is.isMeetingMsg, MeetingCard],
  [is.isMeetingInviteMsg, MeetingInviteCard],
  [is.isDocAssistantAtCardMsg, DocumentMentionCard],
  [is.isDocPermissionReplyCardMsg, AccessReplyCard],
  [is.isDocPermissionApplyCardMsg, AccessRequestCard],
  [is.isCaboraNotificationMsg, DriveNoticeCard],
  [is.isNotaroMsg, DocumentCard],
];

/** In forwarded records, a text stands for voice messages. */
const ONLY_IN_RECORDS: typeof CARDS = [[is.isVoiceMsg, TextCard]];
const NOT_IN_RECORDS: Card[] = [
  RecordCard,
  ChatApplicationCard,
  ContactCard,
  AuthorisationCard,
  CallCard,
  ArticleCard,
  AppTextCard,
  AdminCard,
  EmergencyCard,
  SystemCard,
  MeetingCard,
  MeetingInviteCard,
  DocumentMentionCard,
  AccessReplyCard,
  AccessRequestCard,
  DriveNoticeCard,
];

/** Nothing for kinds that records cannot show. */
export function cardInRecord(message: PageMessage): Card | undefined {
  const [, card] = [...ONLY_IN_RECORDS, ...CARDS].find(([rule]) => rule(message)) ?? [];
  return card && !NOT_IN_RECORDS.includes(card) ? card : undefined;
}

/** Kinds without a card are shown as one line of text. */
export function cardOf(message: PageMessage): Card {
  return CARDS.find(([rule]) => rule(message))?.[1] ?? BriefCard;
}
