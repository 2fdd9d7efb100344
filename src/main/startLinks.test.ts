/*
 * Runs `serveStartLinks` with a fake window and a request table, and plays both the page and a
 * second start of the client. A link must wait until the page says that it listens. A start in the
 * background must hide the window once only.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";
import { serveStartLinks } from "./startLinks.ts";

afterEach(() => void vi.useRealTimers());

function start(link?: string) {
  const window = fakeWindow(1, false);
  const table = createRequestTable();
  const instance = { onSecondStart: vi.fn(), takeNoMoreStarts: vi.fn(), release: vi.fn() };
  const mainWindow = () => window;
  serveStartLinks({
    instance,
    table,
    link,
    mainWindow,
    presentMainWindow: window.show,
    putAway: window.hide,
    log: vi.fn(),
  });
  const say = (name: string) => table.message({ window, kind: "own" }, name, []);
  // The mock has recorded the handler that was registered for second starts; calling it acts as
  // such a start.
  return { window, say, startAgain: instance.onSecondStart.mock.calls[0]![0] };
}

test.each([
  ["dezaziduze://message?to=%E6%9E%97", [["urljump", "dezaziduze://message?to=%E6%9E%97"]]],
  ["dezaziduze://zoqclouddisk/launch", []],
  ["dezaziduze://message?to=%zz", []],
  ["--trial", []],
  [undefined, []],
])("a second start with %s shows the window and tells it %j", (argument, sent) => {
  const { window, say, startAgain } = start();
  startAgain(argument);
  expect([window.isVisible(), window.sent]).toEqual([true, []]);
  say("sideNavListenerReady");
  // A page may report twice, but a link is sent once, because delivery clears it.
  say("sideNavListenerReady");
  expect(window.sent).toEqual(sent);
});

test.each([
  ["dezaziduze://zoqclouddisk/launch?hide=true", [false, true]],
  ["dezaziduze://zoqclouddisk/launch", [true, true]],
])("after a start with %s that the page has already handled, the window is shown: %j", (link, expected) => {
  vi.useFakeTimers();
  const { window, say } = start(link);
  say("sideNavListenerReady");
  // Only the first request after a hidden start hides the window, so the second round leaves it
  // visible.
  const shows = expected.map(() => {
    window.show();
    say("notifyCaboraHideWindow");
    vi.advanceTimersByTime(500);
    return window.isVisible();
  });
  expect(shows).toEqual(expected);
});
