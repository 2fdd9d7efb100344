import type { ScriptApi, ScriptCall } from "./api.ts";

/** Frames that belong to no site all have this one. */
export const NO_SITE = "null";

/**
 * Lasts until the view goes elsewhere, also within its document. What is given to a page after that is given to nobody:
 * the next visit knows nothing of this one.
 */
export function startVisit(id: string, apis: Readonly<Record<string, ScriptApi>>) {
  /** By site: what each may call beyond what everybody may. */
  const granted = new Map<string, Set<string>>();
  return {
    id,
    of: (origin: string): Pick<ScriptCall, "origin" | "mayCall" | "grant"> => ({
      origin,
      mayCall: (name) => Object.hasOwn(apis, name) && (apis[name]!.isFree || granted.get(origin)?.has(name) === true),
      grant(names) {
        if (origin !== NO_SITE) granted.set(origin, new Set([...(granted.get(origin) ?? []), ...names]));
      },
    }),
  };
}
