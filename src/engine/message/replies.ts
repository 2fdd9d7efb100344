/*
 * Picks canned chat answers by matching patterns against the words of a message. One path walks a
 * pattern table for Chinese or English and returns several lines. The other returns a single
 * string, trying time, then date, then a people search, before it falls back to greetings and a
 * hint.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Context } from "../context.ts";
import { recordsOf } from "../profile/records.ts";
import { findPeople } from "../profile/search.ts";
import { wordsOf } from "./words.ts";

type Reply = [heard: RegExp, lines: string[]];

/** The first entry that matches is used. Each of its lines is sent as a message. */
const CHINESE: Reply[] = [
  [/谢谢|感谢|辛苦/, ["不客气 [微笑]"]],
  [/早上好|早安|^早/, ["早！"]],
  [/你好|在吗|在不在/, ["在的，你说"]],
  [/吃饭|午饭|晚饭|食堂/, ["好呀，老地方见？"]],
  [/开会|会议|评审|例会/, ["收到，我准时到"]],
  [/晚安|下班|再见|拜拜/, ["明天见 [再见]"]],
  [/急|尽快|马上/, ["明白，我现在就处理", "弄好了，你看看"]],
  [/[?？]|吗$|呢$|请问|怎么|什么|哪/, ["我看一下，稍等", "确认过了，没问题"]],
  [/哈哈|[笑]/, ["[破涕为笑]"]],
];
const ENGLISH: Reply[] = [
  [/thank/i, ["You're welcome!"]],
  [/^(hi|hello|hey)\b/i, ["Hi! What's up?"]],
  [/\?/, ["Let me check, one moment.", "Confirmed, that works."]],
];
const PLAIN = ["收到", "好的", "[OK]", "了解，我记下了"];

/** The answer of a sample colleague to a message. */
export function replyTo(content: MessageContent): string[] {
  if (content.contentType === ContentType.IMAGE) return ["图片收到，很清楚 [强]"];
  if (content.contentType === ContentType.FILE) return ["文件收到，我先看看", "看完了，没有意见"];
  const text = wordsOf(content).trim();
  // Printable ASCII with two adjacent letters counts as English. A leading "[" does not, so "[OK]"
  // goes to the Chinese table.
  const isEnglish = /^[ -~]*[a-z]{2}[ -~]*$/i.test(text) && !text.startsWith("[");
  const fitting = (isEnglish ? ENGLISH : CHINESE).find(([heard]) => heard.test(text));
  // The length picks the fallback, so equal texts get equal answers: five characters give 5 % 4 =
  // 1, "好的". Empty text gives the first.
  return fitting?.[1] ?? [isEnglish ? "Got it, thanks." : PLAIN[text.length % PLAIN.length]!];
}

/** The answer of the assistant, which knows the time and the directory. */
export function assistantReplyTo(context: Context, content: MessageContent, now: Date): string {
  const text = wordsOf(content).trim();
  // Tested before the date, so "今天几点" is answered with the time.
  if (/几点|时间|time/i.test(text))
    return `现在是 ${now.toLocaleTimeString("zh-CN", { hour: "2-digit", minute: "2-digit" })}。`;
  if (/几号|日期|星期|今天|date/i.test(text))
    return `今天是${now.toLocaleDateString("zh-CN", { dateStyle: "full" })}。`;
  // Strips the question around a name: "帮我找一下陈志远的电话？" leaves "陈志远".
  const name = text
    .replace(/^(请?帮我)?(找一?下?|查一?下?|谁是)|是谁|的(电话|分机|邮箱|职务)|在哪.*$|[?？。！!]+$/g, "")
    .trim();
  const people = findPeople(context, name, 3);
  if (people.length > 0) return people.map((userId) => describe(context, userId)).join("\n");
  if (/你好|hello|hi\b/i.test(text)) return "你好！想找谁？把名字告诉我就行。";
  if (/谢谢|thank/i.test(text)) return "不客气，随时找我 [微笑]";
  return "我可以告诉你时间、日期，也可以帮你找人：直接发姓名给我，例如“陈志远”。";
}

function describe({ organisation, me }: Context, userId: UserId): string {
  const [person] = recordsOf(organisation, me, [userId]);
  if (!person) return "";
  const { name, position, phone, emailAddr } = person;
  // An empty phone drops out together with its label.
  return [name, position, phone && `分机 ${phone}`, emailAddr].filter(Boolean).join("，");
}
