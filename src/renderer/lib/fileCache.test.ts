/*
 * Holds back the engine's answers so that the download queue can be observed at each stage: asked
 * lists the requests made so far, and calling an entry ends that request.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import { fileCache } from "./fileCache.ts";

vi.mock("../../bridge/ipcBridge.ts");

/** For each picture requested from the engine, a function that answers the request. */
let asked: Map<string, (code: number) => void>;

beforeEach(() => {
  asked = new Map();
  engineAnswers({
    "profile/getUserAvatar": ({ avatarUrl }) =>
      new Promise((answer) =>
        asked.set(avatarUrl, (code) => answer({ code, data: { avatarLocalPath: `/${avatarUrl}.png` } })),
      ),
  });
});

test("five pictures are loaded at a time, failures make room for the next, and signing out ends all", async () => {
  const pictures = [..."abcdefgh"].map((url) => fileCache.getAvatarFromCache(url, false));
  await vi.waitFor(() => expect([...asked.keys()].join("")).toBe("abcde"));
  asked.get("b")!(0);
  asked.get("a")!(1);
  expect(await Promise.all([pictures[0], pictures[1]])).toEqual(["", "/b.png"]);
  await vi.waitFor(() => expect([...asked.keys()].join("")).toBe("abcdefg"));

  fileCache.clear();
  // These answers let h have its turn, but it belongs to the map that clear replaced, so it yields
  // nothing without asking the engine. For the same reason g's path arrives and is not stored.
  for (const answer of asked.values()) answer(0);
  expect(await pictures[7]).toBe("");
  expect([...asked.keys()].join("")).toBe("abcdefg");
  expect(fileCache.hasAvatar("g")).toBe(false);
});
