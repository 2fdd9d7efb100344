import { randomUUID } from "node:crypto";
import type { AppId } from "../../bridge/workbench.ts";
import { SCRIPT_SDK_PATH } from "../../common/serverHost.ts";
import { signatureOf } from "../workbench/signatures.ts";
import { freshPath } from "./addresses.ts";
import { html, type Markup } from "./html.ts";
import type { Visit } from "./visit.ts";

const scriptNamed = (name: string) => html`<script type="module" src="${freshPath(`/scripts/${name}.js`)}"></script>`;

/** For a page on which nobody writes: whoever comes back to it in the client sees what it shows by then. */
export const lookingAgain = ({ form }: Visit): Markup | undefined => (form ? undefined : scriptNamed("lookAgain"));

/** For a page with a form in which people write more than a word or two. */
export const askingWhenLeft = (): Markup => scriptNamed("unsent");

/**
 * Stands first in a form whose text others read at once. Enter in a field presses the first button, and this one does
 * nothing.
 */
export const NOTHING_BY_ENTER = html`<button disabled hidden></button>`;

/** Loads a script by which the page identifies itself to the client as this application. */
export function scriptOf({ organisation, address }: Visit, app: AppId, name: string): Markup {
  const { agent, secret, company } = organisation.row<{ agent: number; secret: string; company: string }>`
    SELECT agent, secret, (SELECT value ->> '$' FROM policies WHERE key = 'home') AS company FROM apps WHERE id = ${app}`!;
  const page = { timestamp: Math.floor(Date.now() / 1000), noncestr: randomUUID(), url: address.href };
  const identity = { app, agent, company, ...page, signature: signatureOf(secret, page) };
  return html`<script src="${freshPath(SCRIPT_SDK_PATH)}"></script>
<script type="module" src="${freshPath(`/scripts/${name}.js`)}" data-identity="${JSON.stringify(identity)}"></script>`;
}
