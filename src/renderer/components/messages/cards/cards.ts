import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import * as is from "../../../lib/message/kinds.ts";
import AuthorisationCard from "./AuthorisationCard.vue";
import BriefCard from "./BriefCard.vue";
import ChatApplicationCard from "./ChatApplicationCard.vue";
import ContactCard from "./ContactCard.vue";
import type { CardProps } from "./contract.ts";
import FileCard from "./FileCard.vue";
import MiniProgramCard from "./MiniProgramCard.vue";
import PictureCard from "./PictureCard.vue";
import TextCard from "./TextCard.vue";
import VideoCard from "./VideoCard.vue";
import VoiceCard from "./VoiceCard.vue";

type Card = new () => { $props: CardProps };

/**
 * The first rule that holds gives the card. They come with the page: one that is fetched when it is first needed would
 * push away what somebody reads. What a card opens can wait.
 */
const CARDS: [rule: is.MessageRule, card: Card][] = [
  [is.isTextMsg, TextCard],
  [is.isImageMsg, PictureCard],
  [is.isStickerMsg, PictureCard],
  [is.isFileMsg, FileCard],
  [is.isCaboraFileMsg, FileCard],
  [is.isVideoMsg, VideoCard],
  [is.isVoiceMsg, VoiceCard],
  [is.isMinProgrameShareMsg, MiniProgramCard],
  [is.isChatApplyMsg, ChatApplicationCard],
  [is.isPersonalCardMsg, ContactCard],
  [is.isCloudServiceAuthMsg, AuthorisationCard],
];

/** All others show their one line. */
export function cardOf(message: PageMessage): Card {
  return CARDS.find(([rule]) => rule(message))?.[1] ?? BriefCard;
}
