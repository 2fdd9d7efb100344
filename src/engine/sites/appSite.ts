import { randomInt, randomUUID } from "node:crypto";
import type { AppId } from "../../bridge/workbench.ts";
import { SCRIPT_SDK_PATH } from "../../common/serverHost.ts";
import { signatureOf } from "../workbench/signatures.ts";
import { freshPath } from "./addresses.ts";
import { html, type Markup } from "./html.ts";
import type { Visitor } from "./signIns.ts";
import { goTo, page, type Reply, type Visit } from "./visit.ts";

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

const LARGEST_ID = 2 ** 48 - 1;

/**
 * The number of the form on this page, by which what it asks for is done once. It stands in the address, because the
 * browser loads the page anew for whoever goes back to it, and fills it in as it was sent.
 */
export function formNumber({ address, form }: Visit): number | undefined {
  const number = Number(address.searchParams.get("form"));
  if (Number.isSafeInteger(number) && number > 0) return number;
  return form && randomInt(1, LARGEST_ID);
}

export const toNewForm = ({ address }: Visit): Reply => goTo(`${address.pathname}?form=${randomInt(1, LARGEST_ID)}`);

/** What stands in the place of a form that was sent. `result` is the address of what has come of it. */
export function sentBefore(visit: Visit, visitor: Visitor, said: string, result: string): Reply {
  const content = html`<h1>${said}</h1>
<p><a href="${result}">查看</a></p>
<p><a href="${visit.address.pathname}">重新填写一份</a></p>`;
  return page(visit, said, content, visitor);
}

/** Loads a script by which the page identifies itself to the client as this application. */
export function scriptOf({ organisation, address }: Visit, app: AppId, name: string): Markup {
  const { agent, secret, company } = organisation.row<{ agent: number; secret: string; company: string }>`
    SELECT agent, secret, (SELECT value ->> '$' FROM policies WHERE key = 'home') AS company FROM apps WHERE id = ${app}`!;
  const page = { timestamp: Math.floor(Date.now() / 1000), noncestr: randomUUID(), url: address.href };
  const identity = { app, agent, company, ...page, signature: signatureOf(secret, page) };
  return html`<script src="${freshPath(SCRIPT_SDK_PATH)}"></script>
<script type="module" src="${freshPath(`/scripts/${name}.js`)}" data-identity="${JSON.stringify(identity)}"></script>`;
}
