/*
 * Exercises the one shared event bus through its real subscribe, emit and remove calls. The
 * handlers made by hear append who was called and with what to heard, so one array comparison
 * shows both who ran and in which order. Bus and array outlive a test, hence the cleanup after
 * each.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Event } from "./event.ts";

let heard: string[] = [];
const hear = (who: string) => (keyword: string) => void heard.push(`${who} ${keyword}`);
const [ann, bob] = [hear("ann"), hear("bob")];

afterEach(() => {
  // Other events keep their listeners: the one on messageNeedUpdate stays subscribed, but no test
  // here emits it.
  Event.$off("openExternalSearch");
  heard = [];
});

test("emit returns when all listeners were called, in the order of their subscription", () => {
  Event.$emit("openExternalSearch", "too early");
  for (const handler of [ann, bob, ann]) Event.$on("openExternalSearch", handler);
  Event.$on("messageNeedUpdate", hear("another event"));
  Event.$emit("openExternalSearch", "1");
  expect(heard).toEqual(["ann 1", "bob 1", "ann 1"]);
});

test("removing a listener removes one subscription, removing by name alone removes all", () => {
  for (const handler of [ann, ann, bob]) Event.$on("openExternalSearch", handler);
  Event.$off("openExternalSearch", ann);
  // hear returns a new function at each call, so this one was never subscribed and nothing is
  // removed.
  Event.$off("openExternalSearch", hear("stranger"));
  Event.$emit("openExternalSearch", "1");
  expect(heard).toEqual(["ann 1", "bob 1"]);

  Event.$off("openExternalSearch");
  Event.$emit("openExternalSearch", "2");
  expect(heard).toHaveLength(2);
});

test("listeners added or removed during an event affect the next one only", () => {
  const leaving = (keyword: string) => {
    Event.$off("openExternalSearch", leaving);
    Event.$on("openExternalSearch", bob);
    heard.push(`leaving ${keyword}`);
  };
  Event.$on("openExternalSearch", leaving);
  Event.$on("openExternalSearch", ann);
  // $on and $off store a new array, so this round still walks the old one: leaving, ann. The next
  // finds ann, bob.
  Event.$emit("openExternalSearch", "1");
  Event.$emit("openExternalSearch", "2");
  expect(heard).toEqual(["leaving 1", "ann 1", "ann 2", "bob 2"]);
});

test("an error in one listener is reported and does not stop the others", () => {
  const reportError = vi.fn();
  vi.stubGlobal("reportError", reportError);
  const fault = new Error("broken");
  Event.$on("openExternalSearch", () => {
    throw fault;
  });
  Event.$on("openExternalSearch", ann);
  Event.$emit("openExternalSearch", "1");
  expect(heard).toEqual(["ann 1"]);
  expect(reportError).toHaveBeenCalledExactlyOnceWith(fault);
  vi.unstubAllGlobals();
});
