const FOCUSED_WITHIN_MS = 5000;

/** The browser lets only a focused page write. After a click in a menu the focus comes back with a short delay. */
function focused(): Promise<void> {
  if (document.hasFocus()) return Promise.resolve();
  return new Promise((resolve) => {
    addEventListener("focus", () => resolve(), { once: true });
    setTimeout(resolve, FOCUSED_WITHIN_MS);
  });
}

export async function copyText(text: string): Promise<void> {
  await focused();
  await navigator.clipboard.writeText(text);
}
