import type { Protocol } from "devtools-protocol";
import type { DevTools } from "../devtools.ts";

/** Prepares a page or a frame of `page`. It starts to run when the returned promise has resolved. */
type Equip = (session: string, target: Protocol.Target.TargetInfo, page: string) => Promise<void>;

interface Known {
  target: string;
  /** The id of the page that contains it. */
  page: string;
  opener: string | undefined;
}

export type Targets = Awaited<ReturnType<typeof followTargets>>;

/**
 * The kinds of targets that are followed. Service workers are left out: the browser never ends one that a debugger is
 * attached to, so it would go on after its page has closed. The first two are left out by default.
 */
const FOLLOWED = [
  { type: "browser", exclude: true },
  { type: "tab", exclude: true },
  { type: "service_worker", exclude: true },
  {},
];

/** Stops each new page and frame before it runs anything, until it is prepared. */
export async function followTargets(devtools: DevTools, equip: Equip, gone: (session: string) => void) {
  const known = new Map<string, Known>();
  const pages = new Map<string, PromiseWithResolvers<string>>();

  function pageSession(target: string): PromiseWithResolvers<string> {
    const session = pages.get(target) ?? Promise.withResolvers<string>();
    pages.set(target, session);
    return session;
  }

  devtools.on("Target.attachedToTarget", async ({ sessionId, targetInfo }, parent) => {
    const { type, targetId } = targetInfo;
    const isPage = type === "page";
    let equipped: Promise<void> | undefined;
    if (isPage || type === "iframe") {
      const page = isPage ? targetId : (known.get(parent ?? "")?.page ?? "");
      known.set(sessionId, { target: targetId, page, opener: targetInfo.openerId });
      equipped = equip(sessionId, targetInfo, page);
      hold(sessionId);
    }
    await equipped;
    // This applies to every kind of target, because the page that has created it waits too.
    devtools.send("Runtime.runIfWaitingForDebugger", {}, sessionId).catch(() => {});
    if (isPage) pageSession(targetId).resolve(sessionId);
  });

  devtools.on("Target.detachedFromTarget", ({ sessionId }) => {
    const target = known.get(sessionId);
    known.delete(sessionId);
    if (target?.page === target?.target) pages.delete(target?.target ?? "");
    gone(sessionId);
  });

  const hold = (session?: string) =>
    devtools
      .send(
        "Target.setAutoAttach",
        { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: FOLLOWED },
        session,
      )
      .catch(() => {}); // the page has gone meanwhile
  await hold();

  return {
    equipped: (target: string) => pageSession(target).promise,
    isPage: (target: string) => pages.has(target),
    /** The page that has opened this one, if there is one. */
    openerOf: (target: string) => [...known.values()].find((one) => one.target === target)?.opener,
    /** The page to which a session belongs. Frames have sessions of their own. */
    pageOf: (session: string | undefined) => known.get(session ?? "")?.page,
    /** The sessions of a page and its frames. */
    sessionsOf: (page: string | undefined) => [...known].flatMap(([session, of]) => (of.page === page ? session : [])),
  };
}
