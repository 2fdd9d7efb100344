/**
 * Requests of a page to its site. Once no client has the port of the sites, any other program can take it, so the page
 * believes only answers that are proved by the key it shares with its site.
 */
const PATIENCE_MS = 20_000;

const { page, key, person } = document.querySelector("script[data-key]").dataset;
const bytesOf = (text) => new TextEncoder().encode(text);
const signing = crypto.subtle.importKey("raw", bytesOf(key), { name: "HMAC", hash: "SHA-256" }, false, ["sign"]);

async function codeOf(said) {
  const code = new Uint8Array(await crypto.subtle.sign("HMAC", await signing, bytesOf(JSON.stringify(said))));
  return [...code].map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** Whether another program has given the last answer. */
let isStranger = false;

const CUT_OFF_AFTER_MS = 100;

/**
 * A stranger can keep the connection, and the browser would go on asking there when the site is back. It only closes one
 * on which a request is cut off, so this sends more than can arrive until then: many times the same piece of memory.
 */
async function hangUp(credentials) {
  const body = new Blob(Array(1000).fill(new Blob(["0".repeat(1_000_000)])));
  const signal = AbortSignal.timeout(CUT_OFF_AFTER_MS);
  await fetch("/proof", { method: "POST", body, credentials, signal }).catch(() => {});
}

/** Resolves with undefined if the request has failed, or somebody else has answered. */
async function ask(address, { headers, ...options }, asPerson = person) {
  const nonce = crypto.randomUUID();
  try {
    const answer = await fetch(address, {
      ...options,
      headers: { ...headers, "X-Page": page, "X-Nonce": nonce, "X-Person": asPerson },
      cache: "no-store",
      // A redirect means that nothing was done, and proves nothing.
      redirect: "manual",
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    const text = await answer.text();
    const code = await codeOf([nonce, location.origin, asPerson, answer.status, text]);
    isStranger = answer.headers.get("X-Proof") !== code;
    if (!isStranger) return { isDone: answer.ok, text };
    await hangUp(options.credentials);
  } catch {}
}

/** Those who wait for a proof. */
const waiting = new Set();
/** Browsers only send short texts while a page is being left. */
let isLeaving = false;

addEventListener("pagehide", () => {
  isLeaving = true;
  for (const goOn of waiting) goOn(!isStranger);
});
// The person has come back to the page.
addEventListener("pageshow", () => {
  isLeaving = false;
});

/**
 * Whether the site is there. To be asked before each request: another program would read what it is sent, and its answer
 * could sign this page out. When the page is left there is no time for that, and the last answer counts.
 */
export function isThere() {
  if (isLeaving) return !isStranger;
  return new Promise((goOn) => {
    waiting.add(goOn);
    ask("/proof", { credentials: "omit" }, "").then((proof) => {
      waiting.delete(goOn);
      goOn(proof !== undefined);
    });
  });
}

export const read = async (address) => ((await isThere()) ? ask(address, {}) : undefined);

export function send(values) {
  // Form encoding would make a long text three times as long.
  const sent =
    values instanceof URLSearchParams
      ? { body: values }
      : { body: JSON.stringify(values), headers: { "Content-Type": "application/json" } };
  return ask(location.href, { ...sent, method: "POST", keepalive: isLeaving });
}
