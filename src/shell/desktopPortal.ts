import type { Call, DesktopBus } from "./desktopBus.ts";

/** The service by which desktops let programs do what needs the person's consent. */
export const PORTAL = { destination: "org.freedesktop.portal.Desktop", path: "/org/freedesktop/portal/desktop" };
const REQUEST = "org.freedesktop.portal.Request";
const GRANTED = 0;
const TURNED_DOWN = 1;

type Results = Record<string, { value: unknown } | undefined>;
type Question = Pick<Call, "interface" | "member" | "signature" | "body">;

/**
 * Calls a method that the desktop answers later, mostly because it asks the person first. The result is undefined when
 * they or the desktop refuse, or when `signal` has ended the question.
 */
export async function askPortal(
  bus: DesktopBus,
  question: Question,
  signal = new AbortController().signal,
): Promise<Results | undefined> {
  // The answer can arrive before the call returns the path under which it comes. So all answers are kept from the
  // beginning.
  const answers = new Map<string, unknown[]>();
  const { promise, resolve } = Promise.withResolvers<unknown[]>();
  const close = () => {
    bus.call({ ...PORTAL, path: String(request), interface: REQUEST, member: "Close" }).catch(() => {}); // it may have been answered meanwhile
    resolve([TURNED_DOWN, {}]); // the portal does not report this itself
  };
  let request: unknown;
  const sender = PORTAL.destination;
  const stop = await bus.listen({ sender, interface: REQUEST, member: "Response" }, ({ path, body }) => {
    answers.set(path, body);
    if (path === request) resolve(body);
  });
  try {
    [request] = await bus.call({ ...PORTAL, ...question });
    if (signal.aborted) close();
    else signal.addEventListener("abort", close);
    const [outcome, results] = answers.get(String(request)) ?? (await promise);
    return outcome === GRANTED ? (results as Results) : undefined;
  } finally {
    stop();
    signal.removeEventListener("abort", close);
  }
}
