// Tabs of the client keep their pages, so a list may be old when somebody comes back to it. What they have selected stays.
if (window.MivoraJSBridge) {
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible" && getSelection().isCollapsed) location.reload();
  });
}
