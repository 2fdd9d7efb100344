import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import { kvname, type StoredValues } from "./kvname.ts";
import * as kvtool from "./kvtool.ts";

vi.mock("../../bridge/ipcBridge.ts");

const KEY = "statistic_report_time";
const NO_KEY = "" as keyof StoredValues;
let engine: Map<string, string>;

beforeEach(() => {
  engine = new Map();
  vi.mocked(request).mockReset();
  engineAnswers({
    "features/getValue": ({ key }) => ({ data: { value: engine.get(key) ?? "" } }),
    "features/setValue"({ key, value }) {
      engine.set(key, value);
      return {};
    },
  });
});

test("a value is read unchanged, and is gone after its removal", async () => {
  const url = 'https://a.example/"x"';
  expect(await kvtool.set(kvname.thirdAuthModifyPwdUrl, url)).toBe(true);
  expect(engine.get("kThirdAuthTypeModifyPwdUrl")).toBe(JSON.stringify(url));
  expect(await kvtool.get(kvname.thirdAuthModifyPwdUrl)).toBe(url);

  expect(await kvtool.remove(kvname.thirdAuthModifyPwdUrl)).toBe(true);
  expect(engine.get("kThirdAuthTypeModifyPwdUrl")).toBe('""');
  expect(await kvtool.get(kvname.thirdAuthModifyPwdUrl)).toBe("");
});

test("plain text of the engine is returned as it is", async () => {
  engine.set("UpdateVersion", "2.7.1");
  expect(await kvtool.get("UpdateVersion", true)).toBe("2.7.1");
});

test("if the engine refuses, writing returns false and reading an empty text", async () => {
  engineAnswers({}, { code: 5 });
  const callback = vi.fn();
  expect(await kvtool.set(KEY, 1)).toBe(false);
  expect(await kvtool.get(KEY)).toBe("");
  kvtool.setAsync(KEY, 1, callback);
  kvtool.getAsync(KEY, callback);
  await vi.waitFor(() => expect(callback.mock.calls.flat()).toEqual([false, ""]));
});

test("reading a stored text that is not JSON fails", async () => {
  engine.set(KEY, "{");
  const callback = vi.fn();
  await expect(kvtool.get(KEY)).rejects.toThrow(SyntaxError);
  kvtool.getAsync(KEY, callback);
  await vi.waitFor(() => expect(callback).toHaveBeenCalledExactlyOnceWith(new Error("")));
});

test("a failed request is reported to the callback, and without one ignored", async () => {
  const failure = new Error("cannot be sent");
  vi.mocked(request).mockRejectedValue(failure);
  const callback = vi.fn();
  kvtool.setAsync(KEY, 1);
  kvtool.getAsync(KEY);
  kvtool.removeAsync(KEY, callback);
  await vi.waitFor(() => expect(callback).toHaveBeenCalledExactlyOnceWith(failure));
});

test("without a key the call fails", async () => {
  await expect(kvtool.set(NO_KEY)).rejects.toThrow("key 不能为空");
  await expect(kvtool.get(NO_KEY)).rejects.toThrow("key 不能为空");
  await expect(kvtool.remove(NO_KEY)).rejects.toThrow("key 不能为空");
  expect(() => kvtool.setAsync(NO_KEY)).toThrow("key 不能为空");
  expect(() => kvtool.getAsync(NO_KEY)).toThrow("key 不能为空");
  expect(() => kvtool.removeAsync(NO_KEY)).toThrow("key 不能为空");
  expect(request).not.toHaveBeenCalled();
});
