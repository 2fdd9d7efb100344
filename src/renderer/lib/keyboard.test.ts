import { expect, test, vi } from "vitest";

test("a question that opens by itself waits for whoever has sent something by Enter and is about to write on", async () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("Element", class {});
  const { pauseInWriting } = await import("./keyboard.ts");
  const asked = vi.fn();
  const press = () =>
    page.dispatchEvent(
      Object.defineProperties(new Event("keydown"), { key: { value: "a" }, timeStamp: { value: performance.now() } }),
    );

  press();
  pauseInWriting().then(asked);
  for (const _ of "next words") {
    await vi.advanceTimersByTimeAsync(700);
    press();
  }
  expect(asked).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1200);
  expect(asked).toHaveBeenCalledOnce();
});
