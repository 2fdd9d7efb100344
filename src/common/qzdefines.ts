export {
  CHAT_APPLY_STATUS,
  ConversationInviteType,
  ConversationType,
  ConversationWinState,
  RoomFlag,
  SpecialConversationId,
} from "./codes/conversation.ts";
export {
  AdminMessage,
  ContentType,
  FileStatus,
  MessageFlag,
  MessageSource,
  ReadPushMsgType,
  RetryState,
} from "./codes/message.ts";
export { CorpInfoKey, FeatureSwitchKey, WatermarkScene } from "./codes/organisation.ts";
export { LogType } from "./codes/statistics.ts";
export { CorpAuthType, FreqContactSourceType, kMvCorpId, UserQuerySource, UserType } from "./codes/user.ts";
