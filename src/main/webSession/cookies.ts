import type { ShellWebSession, WebCookie } from "../../shell/webSession.ts";

/** A cookie as an identity provider sends it. */
interface GivenCookie extends Omit<WebCookie, "url" | "sameSite" | "expires"> {
  url?: string;
  sameSite?: string;
  expirationDate?: number;
}

const SAME_SITE: Record<string, WebCookie["sameSite"]> = { no_restriction: "None", lax: "Lax", strict: "Strict" };

/** Sets the cookies one after the other and stops at the first one that the browser refuses. */
export async function injectCookies(
  session: Pick<ShellWebSession, "setCookies">,
  given: unknown,
  log: (text: string) => void,
): Promise<void> {
  const cookies = Array.isArray(given) ? (given as GivenCookie[]) : [];
  log(`inject cookie ${cookies.map(({ name, domain = "" }) => `${name} ${domain}`).join(", ")}`);
  if (!Array.isArray(given)) return;
  for (const { url = "", sameSite = "", expirationDate: expires, ...cookie } of cookies) {
    const own: WebCookie = { ...cookie, url, sameSite: SAME_SITE[sameSite], expires };
    const home = `https://${(cookie.domain ?? "").replace(/^\./, "")}`;
    await session.setCookies([own]).catch(() => session.setCookies([{ ...own, url: home }]));
  }
}
