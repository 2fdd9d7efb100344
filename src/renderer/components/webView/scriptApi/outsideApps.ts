import { Event } from "../../../lib/event.ts";
import { pellix } from "../../../lib/pellix.ts";
import { isAllowedScheme } from "../followScheme.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";

const WELL_FORMED = /^[a-z][a-z\d+.-]*$/i;
/** The client's own scheme, which never opens another program. */
const OWN_SCHEME = "dezaziduze";

/** Calls that wait until another program answers. Pages number them, so two pages can use the same number. */
const waiting: { seq: number; end(): void }[] = [];

Event.$on("3rdcallback", ({ seq }) => {
  const at = waiting.findLastIndex((call) => call.seq === Number.parseInt(seq ?? "", 10));
  if (at >= 0) waiting.splice(at, 1)[0]?.end();
});

/** Opens another program and waits for its answer, without a time limit. */
export async function request3rdApp({ params, seq, origin }: ScriptCall, { view }: ScriptHost): Promise<ScriptAnswer> {
  const scheme = textOf(params.scheme).toLowerCase();
  const param = textOf(params.param);
  if (!WELL_FORMED.test(scheme) || scheme === OWN_SCHEME || /\p{Cc}/u.test(param)) return failed();
  if (!(await isAllowedScheme(scheme)) || !(await view()?.mayUse(origin, "programs"))) return failed();
  const call = { seq, end: () => {} };
  const calledBack = new Promise<void>((resolve) => {
    call.end = resolve;
  });
  waiting.push(call);
  try {
    await pellix.openExternal(`${scheme}://dezaziduze?seq=${seq}&param=${param}`);
  } catch {
    waiting.splice(waiting.indexOf(call), 1);
    return failed();
  }
  await calledBack;
  return ok();
}
