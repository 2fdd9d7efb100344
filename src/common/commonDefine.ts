/*
 * Gathers code tables of calls, conversations, messages, statistics and users into one object, so
 * that a caller needs a single import. The tables pass through unchanged except for the content
 * types, from which some kinds are taken out first.
 */
import { PVMergeSingleRecordType, VoipErrorType, VoipRoomType } from "./codes/call.ts";
import { CHAT_APPLY_STATUS, ConversationStatusEnum, ConversationWinState } from "./codes/conversation.ts";
import { AdminMessage, BRIX_TEAM_TYPE, CollectionType, ContentType as EveryContentType } from "./codes/message.ts";
import { ReportStringType } from "./codes/statistics.ts";
import {
  ContactType,
  ExternalOperateType,
  LogoutPushCode,
  UserForbiddenType,
  UserProfileFromType,
  UserProfileShowType,
  UserType,
} from "./codes/user.ts";

/** The editor, the history and previews treat the kinds named here like unknown ones. */
const {
  kDocAssistantAtCard,
  READANDBURN,
  kContentFileQZTARNZoqDisk,
  kZOQCloudDiskMessageV2,
  kDocPermissionApplyCard,
  kDocPermissionReplyCard,
  kDiskPermissionApplyCard,
  kDiskPermissionReplyCard,
  kContentEmergency,
  kConfirmMessageSender,
  kConfirmMessageReceive,
  ...ContentType
} = EveryContentType;

/**
 * `ContentType` is the reduced copy from above, so a kind removed there, such as `READANDBURN`,
 * reads as undefined here although codes/message.ts still has it.
 */
export const commonDefine = {
  UserType,
  UserProfileShowType,
  UserProfileFromType,
  UserForbiddenType,
  LogoutPushCode,
  ContentType,
  AdminMessage,
  ContactType,
  BRIX_TEAM_TYPE,
  CHAT_APPLY_STATUS,
  ConversationWinState,
  ReportStringType,
  PVMergeSingleRecordType,
  VoipRoomType,
  ExternalOperateType,
  VoipErrorType,
  CollectionType,
  ConversationStatusEnum,
};
