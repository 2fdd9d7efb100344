import { onScopeDispose, shallowRef, watch } from "vue";
import type { FoundFile } from "../../bridge/hostRequests.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";

interface Watched {
  path: () => string;
  tell: (found: FoundFile | undefined) => void;
}

/** Of all files that views of this page show. */
const watched = new Set<Watched>();

/** People move and delete files while they are elsewhere: all are looked at in one go when they come back. */
async function look(files: Iterable<Watched>): Promise<void> {
  const asked = [...files].map((file) => ({ file, path: file.path() }));
  const paths = [...new Set(asked.map(({ path }) => path).filter(Boolean))];
  const found = paths.length > 0 ? await ipcInvoke("look_at_files", paths) : [];
  for (const { file, path } of asked) {
    if (file.path() === path) file.tell(found.find((other) => other.path === path));
  }
}

globalThis.addEventListener?.("focus", () => look(watched));

let asking = new Set<Watched>();

/** A list draws many files at once: they are asked for together. */
function lookSoon(file: Watched): void {
  if (asking.size === 0) {
    queueMicrotask(() => {
      look(asking);
      asking = new Set();
    });
  }
  asking.add(file);
}

/** What lies at this place, as long as the view is there. `undefined`: not known yet. */
export function useFileOnDisk(place: () => string) {
  const found = shallowRef<FoundFile | "missing">();
  const own: Watched = {
    path: () => relativeToAbsolute(place()),
    tell: (file) => {
      found.value = file ?? "missing";
    },
  };
  watched.add(own);
  onScopeDispose(() => watched.delete(own));
  watch(place, () => lookSoon(own), { immediate: true });
  return { found, lookAgain: () => lookSoon(own) };
}
