/** Follows who is in the meeting, and asks the client for what a web page cannot do. */
const state = document.getElementById("state");
const LOOKS_EVERY_MS = 1000;

async function look() {
  const answer = await fetch(`${location.pathname}/state`).catch(() => undefined);
  const news = answer?.ok ? await answer.text() : undefined;
  if (news === "over") return location.reload();
  if (news !== undefined && news !== state.dataset.seen) {
    state.dataset.seen = news;
    state.innerHTML = news;
  }
  setTimeout(look, LOOKS_EVERY_MS);
}
look();

document.addEventListener("click", ({ target }) => {
  const button = target.closest("[data-do]");
  if (!button) return;
  const scale = devicePixelRatio;
  const place = { left: screenX * scale, top: screenY * scale, width: outerWidth * scale, height: outerHeight * scale };
  fetch(location.pathname, { method: "POST", body: new URLSearchParams({ ...button.dataset, ...place, scale }) });
});
