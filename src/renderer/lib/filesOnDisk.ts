import { onScopeDispose, shallowRef, watch } from "vue";
import type { FoundFile } from "../../bridge/hostRequests.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";

interface Watched {
  path: () => string;
  tell: (found: FoundFile | undefined) => void;
}

/** All files that views of this page show. */
const watched = new Set<Watched>();

/** Checks files again when the person comes back to the window, because they may have moved or deleted some. */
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

/** Files of one list are checked together. */
function lookSoon(file: Watched): void {
  if (asking.size === 0) {
    queueMicrotask(() => {
      look(asking);
      asking = new Set();
    });
  }
  asking.add(file);
}

/** What is at this path, kept up to date as long as the view exists. `undefined` until it is known. */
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
