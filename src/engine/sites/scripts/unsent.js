// Whoever leaves a form in which they have written is asked first. One that was refused comes back filled in.
const isRefused = document.querySelector("form [role=alert]") !== null;
let isSent = false;
addEventListener("submit", () => {
  isSent = true;
});
addEventListener("pageshow", () => {
  isSent = false; // they have come back to it
});
addEventListener("beforeunload", (event) => {
  const isWritten = [...document.querySelectorAll("textarea, input:not([type])")].some(
    ({ value, defaultValue }) => value !== (isRefused ? "" : defaultValue),
  );
  if (isWritten && !isSent) event.preventDefault();
});
