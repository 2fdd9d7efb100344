/**
 * Content is written to disk as a draft, so the share code of a document is kept out of it. It is remembered here,
 * by the document's address, as long as the program runs.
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

/** Messages as JSON text, without the keys of drive files and the share codes of documents, however deep they lie. */
export function textWithoutSecrets(record: object): string {
  return JSON.stringify(record, (field, value) => {
    if (field === "encryKey") return undefined;
    return value?.notaro && typeof value.url === "string" ? withoutShareCode(value) : value;
  });
}

export function forgetShareCodes(): void {
  shared.clear();
}
