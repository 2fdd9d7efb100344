/**
 * Takes the place of a service worker that a stranger has put into a browser while no client ran. It loads anew the
 * pages that he has shown there, and is gone.
 */
const PATIENCE_MS = 10_000;

addEventListener("install", () => {
  skipWaiting();
  // The stranger's worker can put off its end. Any answer of the site ends both, but his pages stay open then.
  setTimeout(() => fetch("/"), PATIENCE_MS);
});

addEventListener("activate", (event) => event.waitUntil(leave()));

async function leave() {
  const pages = await clients.matchAll({ type: "window" });
  await registration.unregister();
  for (const page of pages) page.navigate(page.url);
}
