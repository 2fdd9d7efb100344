import type { WebViewId } from "../../bridge/webView.ts";

/**
 * Answers whether a click in the page of a stranger has opened nothing yet. It opens one thing, whichever way the page
 * chooses. Clicks are told apart by how often the person had used the view by then.
 */
export function createClicks(): (view: WebViewId | undefined, uses: number) => boolean {
  const spentAt = new Map<WebViewId | undefined, number>();
  return (view, uses) => {
    const isNew = spentAt.get(view) !== uses;
    spentAt.set(view, uses);
    return isNew;
  };
}
