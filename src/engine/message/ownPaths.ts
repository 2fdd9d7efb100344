import { isAbsolute } from "node:path";

interface Paths {
  path?: string;
  previewImgUrl?: string;
}

/**
 * A stored content without the paths that are not known to be this person's. Other programs can write any path into a
 * message, a record or a favourite, and whoever copies it would pass that file on. Files that were sent are found by
 * their ids.
 */
export function withOwnPaths<Content extends object>(content: Content, isOwn = (_path: string) => false): Content {
  const { path = "", previewImgUrl = "" }: Paths = content;
  return {
    ...content,
    ...(path && !isOwn(path) && { path: "" }),
    ...(isAbsolute(previewImgUrl) && !isOwn(previewImgUrl) && { previewImgUrl: "" }),
  };
}
