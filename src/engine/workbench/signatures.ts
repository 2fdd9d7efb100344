import { createHash, timingSafeEqual } from "node:crypto";
import type { SignedPage } from "../../bridge/commands/workbench.ts";

/**
 * The signature by which an application proves that a page belongs to it. The part of the address after "#" is left
 * out, because pages change it without asking their server.
 */
export function signatureOf(secret: string, { noncestr, timestamp, url }: Omit<SignedPage, "signature">): string {
  const signed = { noncestr, secret, timestamp, url: url.split("#")[0] };
  const pairs = Object.entries(signed).map(([name, value]) => `${name}=${value}`);
  return createHash("sha1").update(pairs.sort().join("&")).digest("hex");
}

export function isSignedWith(secret: string, page: SignedPage): boolean {
  const [expected, given] = [signatureOf(secret, page), String(page.signature)].map((text) => Buffer.from(text));
  return expected!.length === given!.length && timingSafeEqual(expected!, given!);
}
