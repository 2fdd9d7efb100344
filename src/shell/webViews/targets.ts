import type { DevTools, TargetInfo } from "../devtools.ts";

/** What every page and frame gets before it runs anything of its own. It may go on when this has ended. */
type Equip = (session: string, target: TargetInfo) => Promise<void>;

interface Known {
  target: string;
  /** Of the page that it stands in. */
  page: string;
  opener: string | undefined;
}

export type Targets = Awaited<ReturnType<typeof followTargets>>;

/** Holds every page and frame at its very beginning until it has been equipped. */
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
      equipped = equip(sessionId, targetInfo);
      hold(sessionId);
    }
    await equipped;
    // Whatever it is: the page that has opened it stands still until it may go on.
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
      .send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }, session)
      .catch(() => {}); // it has gone meanwhile
  await hold();

  return {
    equipped: (target: string) => pageSession(target).promise,
    isPage: (target: string) => pages.has(target),
    /** The page that has opened this one, if any has. */
    openerOf: (target: string) => [...known.values()].find((one) => one.target === target)?.opener,
    /** The page that a session belongs to, be it that of one of its frames. */
    pageOf: (session: string | undefined) => known.get(session ?? "")?.page,
  };
}
