import type { OutgoingLink } from "../../../../bridge/commands/message.ts";
import { sendToChats } from "../sharing.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { fieldsOf, textOf } from "./fields.ts";

/** A link that a page has described. Missing fields are taken from the page. */
export async function linkIn(value: unknown, { facts }: ScriptHost): Promise<OutgoingLink> {
  const { title, desc, link, imgUrl, img_url } = fieldsOf(value);
  return {
    url: textOf(link) || facts.address(),
    title: textOf(title) || (await facts.title()),
    description: textOf(desc),
    imageUrl: textOf(imgUrl) || textOf(img_url),
  };
}

export async function shareAppMessage({ params }: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  return (await sendToChats(linkIn(params, host))) ? ok() : { status: "cancle" };
}

/** The page only gets an answer if it has asked to be told of forwarding. */
export async function sendAppMessage({ params }: ScriptCall, host: ScriptHost): Promise<ScriptAnswer | undefined> {
  const isSent = await sendToChats(linkIn(params, host));
  if (!host.nav.forward) return undefined;
  return isSent ? ok() : { status: "cancel" };
}

/** From now on the page decides what is sent when the person forwards it. */
export function takeForwarding(
  { isPage }: ScriptCall,
  { nav }: ScriptHost,
  fire: (answer: ScriptAnswer) => void,
): void {
  if (isPage) nav.forward = () => fire(ok());
  else fire(failed());
}

/** From now on the page hears when the person copies its address, and can make ready what others will find there. */
export function hearCopying({ isPage }: ScriptCall, { nav }: ScriptHost, fire: (answer: ScriptAnswer) => void): void {
  if (isPage) nav.copied = () => fire(ok());
  else fire(failed());
}
