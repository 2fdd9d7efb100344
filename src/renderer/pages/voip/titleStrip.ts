/*
 * Picks the text by the first case that applies: a screen, a document, a meeting, then the kind of
 * call. An empty string differs from undefined: it is a strip without words.
 */
import { VoipRoomType } from "../../../common/codes/call.ts";
import { customizationConfig } from "../../../common/customizationConfig.ts";
import { i18n, t } from "../../lib/translator.ts";
import { type CallState, isKindForTwo } from "./callState.ts";

/** The text above the views of a call. Undefined for views without one. */
export function titleStrip(call: CallState, sharerName: string): string | undefined {
  const { timeStr } = call;
  if (call.screenMiniShowVisible) return undefined;
  if (call.screenShowVisible) {
    // useScreenShow sets "window" for somebody else's screen, so other types are one's own and
    // need no name.
    if (call.screenShowType !== "window") return t("正在演示-屏幕 {a}", { a: timeStr });
    const { appName } = customizationConfig[i18n.locale];
    return t("{a}正在演示-{b} {c}", { a: sharerName, b: appName, c: timeStr });
  }
  if (call.documentShowVisible) {
    const { isDocShareInitiate, docShareFileName: name } = call;
    if (isDocShareInitiate) return t("正在演示-{a} {b}", { a: name, b: timeStr });
    return t("{a}正在演示-{b} {c}", { a: sharerName, b: name, c: timeStr });
  }
  if (call.meeting) return `${call.meeting.topic}　${timeStr}`;
  if (call.meetingType === VoipRoomType.kSingleVoiceType) return undefined;
  if (call.roomStatus) return timeStr;
  // Reached only while roomStatus is unset, so there is no time to show yet.
  return isKindForTwo(call.meetingType) || call.meetingType === 0 ? "" : t("正在呼叫");
}
