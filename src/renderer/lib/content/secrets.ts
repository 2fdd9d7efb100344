/**
 * Drafts are written to disk, so they do not hold share codes of documents. These are kept here in memory, by the
 * document's address.
 */
const shared = new Map<string, { url: string; shareCode: unknown }>();

interface DocumentLink {
  url: string;
  notaro?: object;
}

export function withoutShareCode<Link extends DocumentLink>(link: Link): Link {
  const { shareCode, ...notaro }: { shareCode?: unknown } = link.notaro ?? {};
  const address = URL.parse(link.url);
  const hasCode = address?.searchParams.has("scode");
  address?.searchParams.delete("scode");
  const url = address && hasCode ? address.href : link.url;
  if (shareCode || hasCode) shared.set(url, { url: link.url, shareCode });
  return { ...link, url, notaro };
}

export function withShareCode<Link extends DocumentLink>(link: Link): Link {
  const known = shared.get(link.url);
  return known ? { ...link, url: known.url, notaro: { ...link.notaro, shareCode: known.shareCode } } : link;
}

/** A message as JSON text without keys of drive files and share codes of documents, at any depth. */
export function textWithoutSecrets(record: object): string {
  return JSON.stringify(record, (field, value) => {
    if (field === "encryKey") return undefined;
    return value?.notaro && typeof value.url === "string" ? withoutShareCode(value) : value;
  });
}

export function forgetShareCodes(): void {
  shared.clear();
}
