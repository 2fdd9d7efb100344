import { onScopeDispose, shallowRef, watch } from "vue";
import type { FoundFile } from "../../bridge/hostRequests.ts";
import { request } from "../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";
import { getMessageFileLocalPath } from "./message/files.ts";
import { placeRequestOf } from "./messageAccess/files.ts";

interface Watched {
  message: () => PageMessage;
  tell: (found: FoundFile | undefined) => void;
}

/** All messages with files that views of this page show. */
const watched = new Set<Watched>();

/** Checks files again when the person comes back to the window, because they may have moved or deleted some. */
async function look(files: Iterable<Watched>): Promise<void> {
  const asked = [...files].map((file) => ({ file, message: file.message() }));
  const paths = await pathsOf(asked.map(({ message }) => message));
  if (!paths) return;
  const existing = [...new Set(paths.filter(Boolean))];
  const found = existing.length > 0 ? await ipcInvoke("look_at_files", existing) : [];
  for (const [at, { file, message }] of asked.entries()) {
    if (placeOf(file.message()) === placeOf(message)) file.tell(found.find(({ path }) => path === paths[at]));
  }
}

/**
 * Where the files are now, in the order of their messages. Empty for those that are not on this machine. Nothing when the
 * engine does not tell.
 */
async function pathsOf(messages: readonly PageMessage[]): Promise<string[] | undefined> {
  const files = messages.flatMap((message) => placeRequestOf(message) ?? []);
  const { code, data } = await request("message/getCachedFile", { files });
  if (code !== 0) return undefined;
  const places = new Map(data.files?.map(({ fileId, path }) => [fileId, path]));
  return messages.map((message) => {
    const asked = placeRequestOf(message);
    return relativeToAbsolute(asked ? (places.get(asked.fileId) ?? "") : getMessageFileLocalPath(message));
  });
}

/** Changes when the file of a message was uploaded or has come to this machine. */
const placeOf = (message: PageMessage) => `${placeRequestOf(message)?.fileId}\n${getMessageFileLocalPath(message)}`;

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

/** The file of a message on this machine, kept up to date as long as the view exists. `undefined` until it is known. */
export function useFileOnDisk(message: () => PageMessage) {
  const found = shallowRef<FoundFile | "missing">();
  const own: Watched = {
    message,
    tell: (file) => {
      found.value = file ?? "missing";
    },
  };
  watched.add(own);
  onScopeDispose(() => watched.delete(own));
  watch(
    () => placeOf(message()),
    () => lookSoon(own),
    { immediate: true },
  );
  return { found, lookAgain: () => lookSoon(own) };
}
