import { expect, test, vi } from "vitest";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";

test("messages and requests without a handler wait for it and do not delay the others", async () => {
  const table = createRequestTable();
  const sender = { window: fakeWindow(1), kind: "own" } as const;
  const served = Promise.withResolvers<void>();
  const [mQuit, bindHotKeys] = [vi.fn(), vi.fn()];
  table.listen({ mQuit });
  table.expectMore(served.promise);
  table.message(sender, "bindHotKeys", [{}]);
  table.message(sender, "mQuit", []);
  const answer = table.request(sender, "get_desktop_session", [], "answered");
  expect([mQuit.mock.calls.length, bindHotKeys.mock.calls.length]).toEqual([1, 0]);

  table.listen({ bindHotKeys });
  table.answer({ get_desktop_session: () => "plain" });
  served.resolve();
  expect(await answer).toBe("plain");
  expect(bindHotKeys).toHaveBeenCalledWith(sender, {});
  await expect(table.request(sender, "none", [], "answered")).rejects.toThrow();
});
