import { shallowRef } from "vue";
import type { MessageRestrictions, RestrictionRules } from "../../bridge/commands/setting.ts";
import { onPush, removePushListener, request } from "../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../bridge/native.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import type { ValueOf } from "../../common/valueOf.ts";
import { appHelper } from "./appHelper.ts";
import { isFileMsg, isImageMsg, isVideoMsg, isVoiceMsg } from "./message/kinds.ts";
import { t } from "./translator.ts";

const ACTION = { open: 0, copy: 1, collect: 2, transfer: 3, revoke: 4, delete: 5 } as const;

/** A message, or an entry in a list of files, which has `messageType` instead of a content type. */
export type Crossing = Partial<
  Pick<PageMessage, "netStatus" | "contentType" | "messageType" | "name" | "isNetworkLimited" | "isNativeSendMessage">
>;

interface Question {
  message: Crossing | undefined;
  /** Without an action the person is told nothing. */
  action?: ValueOf<typeof ACTION>;
  showDialog?: boolean;
}

interface Known {
  netStatus?: number;
  restrictions?: Partial<MessageRestrictions>;
}

type Rule = (rules: RestrictionRules, name: string) => boolean;

const UNRESTRICTED = 0;
const OUTER = 1;
const ASKED_AGAIN_AFTER_MS = 2000;

const picture: Rule = (rules) => rules.restrictedImage;
const video: Rule = (rules) => rules.restrictedVideo;
const voice: Rule = (rules) => rules.restrictedVoice;
const file: Rule = ({ restrictedAllFile, restrictedFileType = [] }, name) => {
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  return restrictedAllFile || (name !== "" && restrictedFileType.some((type) => type.toLowerCase() === extension));
};
const OF_FILE_ENTRIES: Record<number, Rule> = { 0: file, 1: picture, 3: video };

const known = shallowRef<Known>({});
/** Replaced for each session, so that answers to earlier questions are dropped. */
let started: { asking: Promise<void>; retry?: ReturnType<typeof setTimeout> } | undefined;

/** Some organisations work in two separate networks, with rules for what may be opened in the other one. */
export const crosssNetworkManager = {
  ACTION,

  /** Can be called several times. Otherwise the first question starts it. */
  init(): Promise<void> {
    if (started) return started.asking;
    onPush(hear);
    // Hidden windows get no pushes, so they ask again when they are shown.
    globalThis.document?.addEventListener("visibilitychange", askWhenShown);
    started = { asking: Promise.resolve() };
    started.asking = ask();
    return started.asking;
  },

  clear(): void {
    clearTimeout(started?.retry);
    if (started) removePushListener(hear);
    started = undefined;
    known.value = {};
  },

  /** Changes whenever the rules or the network change. For `watch`. */
  version: (): unknown => known.value,

  /** The value for `isNetworkLimited`; nothing until the rules are there. Views follow it. */
  markOf(message: Crossing): boolean | undefined {
    const rule = ruleFor(message);
    if (!rule || message.isNativeSendMessage || message.netStatus === UNRESTRICTED) return false;
    const { netStatus, restrictions } = known.value;
    if (netStatus === UNRESTRICTED || (netStatus !== undefined && netStatus === message.netStatus)) return false;
    if (netStatus === undefined || !restrictions) {
      crosssNetworkManager.init();
      return undefined;
    }
    const rules = rulesFor(message);
    return Boolean(rules && rule(rules, message.name ?? ""));
  },

  checkIsLimited: (question: Question): boolean => check(question, undefined),
  checkIsLimitedInCache: (question: Question): boolean => check(question, question.message?.isNetworkLimited),
};

/** Until the rules are known, nothing may be opened. */
function check({ message, action, showDialog = true }: Question, mark: boolean | undefined): boolean {
  if (!message || (action !== undefined && action !== ACTION.open && action !== ACTION.copy)) return false;
  const isLimited = mark ?? crosssNetworkManager.markOf(message) ?? true;
  if (isLimited && action !== undefined && showDialog) {
    appHelper
      .getContext()
      .dialog.show({ message: rulesFor(message)?.clickTips || t("无法查看"), buttons: [t("确定")] });
  }
  return isLimited;
}

function ruleFor({ contentType, messageType }: Crossing): Rule | undefined {
  if (contentType === undefined) return messageType === undefined ? undefined : OF_FILE_ENTRIES[messageType];
  const message = { contentType };
  if (isVideoMsg(message)) return video;
  if (isImageMsg(message)) return picture;
  if (isVoiceMsg(message)) return voice;
  return isFileMsg(message) ? file : undefined;
}

function rulesFor({ netStatus }: Crossing): RestrictionRules | undefined {
  return known.value.restrictions?.[netStatus === OUTER ? "out2in" : "in2out"];
}

async function ask(): Promise<void> {
  const own = started;
  const before = known.value;
  const [status, rules] = await Promise.all([
    request("restricted/getNetStatus", {}),
    request("restricted/getRestrictedType", {}),
  ]);
  if (!own || own !== started) return;
  // Values that were pushed in the meantime are newer than the answers.
  const now = known.value;
  known.value = {
    netStatus: status.code === 0 && now.netStatus === before.netStatus ? status.data.netStatus : now.netStatus,
    restrictions: rules.code === 0 && now.restrictions === before.restrictions ? rules.data : now.restrictions,
  };
  clearTimeout(own.retry);
  if (status.code !== 0 || rules.code !== 0) own.retry = setTimeout(ask, ASKED_AGAIN_AFTER_MS);
}

function askWhenShown(): void {
  if (started && !document.hidden) ask();
}

function hear({ eventName, eventData }: AnyPush): void {
  if (eventName === "config/netStatus")
    known.value = { ...known.value, netStatus: eventData.netStatus ?? UNRESTRICTED };
  if (eventName === "config/restrictedMessageType") known.value = { ...known.value, restrictions: eventData };
}
