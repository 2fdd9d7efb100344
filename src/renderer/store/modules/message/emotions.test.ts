/*
 * Runs the sticker mutations against a fresh message state, with the bridge to the engine mocked,
 * and reads the results back from that state. `state` and `store` are shared variables, but
 * `beforeEach` replaces both, so no test sees the panels of another. The small builders use one id
 * as address, file id and collection id of a sticker, which lets the expected lists be written as
 * plain ids.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { emotionMutations, type StickerPannel, StickerStatus } from "./emotions.ts";
import { startState } from "./state.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

const sticker = (id: string) => ({
  emoUrl: id,
  coverUrl: id,
  fileId: id,
  collectionId: id,
  desc: "",
  width: 9,
  height: 9,
  index: 0,
  status: StickerStatus.unknown,
});
const pannel = (groupId: string, index: number, ...ids: string[]): StickerPannel => ({
  groupId,
  index,
  groupIconPath: "",
  status: "normal",
  emotions: ids.map(sticker),
});

let state = startState();
let store = emotionMutations(state);
/**
 * One list for each panel, in the order of the panels. An entry that has a `type` is shown by that
 * type, any other by its file id.
 */
const ids = () =>
  state.emotions.pannelList.map((pannel) => (pannel as StickerPannel).emotions.map((item) => item.type ?? item.fileId));

beforeEach(() => {
  state = startState();
  store = emotionMutations(state);
  // Package 3 could not be read.
  store.INIT_EMOTION_PANNEL_LIST([pannel("collection", 2, "a", "b"), pannel("7", 4, "c")]);
});

test("a panel is identified by its number, not by its place in the list", () => {
  store.UPDATE_EMOTION_STATUS({ pannelIndex: 4, isPannel: true, status: "loadend" });
  // No panel in the list has the number 3, so this call has to leave both panels as they are.
  store.UPDATE_EMOTION_STATUS({ pannelIndex: 3, isPannel: true, status: "loading" });
  expect(state.emotions.pannelList.map(({ status }) => status)).toEqual(["normal", "loadend"]);
});

test("a known panel gets new stickers, and a new one takes its place", () => {
  store.INIT_EMOTION_PANNEL_LIST([pannel("7", 4, "d"), pannel("6", 3, "e")]);
  expect(ids()).toEqual([["a", "b"], ["e"], ["d"]]);
});

const picture = { path: "/a.png", size: 9, width: 9, height: 9, isStatic: true };

test("a collected picture is listed second, and deleting it keeps the others", async () => {
  engineAnswers({
    "conversation/editEmotion": { data: { emotions: [sticker("new"), sticker("a")] } },
    "message/downloadFile": { data: { fileLocalPath: "/cache/new" } },
  });
  expect(await store.addCollectionEmotion(picture)).toMatchObject({ code: 0, result: "" });
  // A new sticker goes in at place 1, behind whatever stands first. These panels have no adding
  // entry, so "a" keeps the front.
  expect(ids()[0]).toEqual(["a", "new", "b"]);
  expect(state.emotions.filePathMap.new).toBe("file:///cache/new");
  store.DELETE_CUSTOM_EMOTION({ pannelIndex: 2, collectionId: "a" });
  expect(ids()).toEqual([["new", "b"], ["c"]]);
});

test.each([
  [23, "此表情已存在"],
  [24, "添加表情个数达到最大值，请删除部分后重新添加"],
  [undefined, "添加表情错误"],
])("adding a sticker is refused with %s", async (result, status) => {
  engineAnswers({ "conversation/editEmotion": { code: 1, data: { result } } });
  expect(await store.addCollectionEmotion(picture)).toMatchObject({ code: 1, status });
  expect(ids()[0]).toEqual(["a", "b"]);
});

test("a picture of more than 1 MB is not sent to the engine", async () => {
  // Drops the calls that earlier tests have made, as the last check counts calls of the same mock.
  vi.mocked(request).mockClear();
  // One byte over the limit. The size is given, so the file need not be looked at either.
  expect(await store.addCollectionEmotion({ ...picture, size: 1024 * 1024 + 1 })).toEqual({ errorSize: true });
  expect(request).not.toHaveBeenCalled();
});
