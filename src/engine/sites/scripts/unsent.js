// Whoever leaves a form in which they have written is asked first.
let isSent = false;
addEventListener("submit", () => {
  isSent = true;
});
addEventListener("pageshow", () => {
  isSent = false; // they have come back to it
});
addEventListener("beforeunload", (event) => {
  const isWritten = [...document.querySelectorAll("textarea, input:not([type])")].some(
    ({ value, defaultValue }) => value !== defaultValue,
  );
  if (isWritten && !isSent) event.preventDefault();
});
