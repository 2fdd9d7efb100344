/*
 * Checks both directions between paths and file addresses, with the platform answer mocked so that
 * Windows and POSIX rules run on any machine. Fixed tables cover the address forms, and Node's own
 * normalize is the reference for dots and repeated slashes.
 */
import { posix, win32 } from "node:path";
import { expect, test, vi } from "vitest";
import { fileInLocal, relativeToAbsolute } from "./filePathUtil.ts";
import { isWin32 } from "./platform.ts";

vi.mock("./platform.ts", () => ({ isWin32: vi.fn() }));

test.each([
  [false, "/home/u/a b.png", "file:///home/u/a b.png"],
  [false, "/home//u", "file:///home//u"],
  [false, "pics/a.png", "pics/a.png"],
  [false, "file:///home/u/a.png", "file:///home/u/a.png"],
  [false, "", undefined],
  [false, 7, undefined],
  [true, "C:\\Users\\u\\a.png", "file://C:/Users/u/a.png"],
  [true, "file:///C:/x/a.png", "file://C:/x/a.png"],
  [true, "\\\\srv\\share\\f.txt", "file://srv/share/f.txt"],
  [true, "pics\\a.png", "pics/a.png"],
])("Windows %s: the address of %s is %s", (onWindows, path, address) => {
  vi.mocked(isWin32).mockReturnValue(onWindows);
  expect(fileInLocal(path)).toBe(address);
});

test.each([
  [false, "file:///home/u/x/../a.png", "/home/u/a.png"],
  [false, "/home/u/a%20b.png", "/home/u/a%20b.png"],
  [false, "", ""],
  [true, "file://C:/Users/u/a.png", "C:\\Users\\u\\a.png"],
  [true, "file:///C:/x/a.png", "C:\\x\\a.png"],
  [true, "file:////srv/share/f.txt", "\\\\srv\\share\\f.txt"],
])("Windows %s: the path of %s is %s", (onWindows, address, path) => {
  vi.mocked(isWin32).mockReturnValue(onWindows);
  expect(relativeToAbsolute(address)).toBe(path);
});

test.each(["/a//b/./../c/", "../a/../../b", "/../a", "a/..", "./a/.", "//a", "/"])(
  "%s is normalised as the operating system does",
  (path) => {
    vi.mocked(isWin32).mockReturnValue(false);
    expect(relativeToAbsolute(path)).toBe(posix.normalize(path));
    vi.mocked(isWin32).mockReturnValue(true);
    // Behind a drive, ".." stops at the root: "a/.." gives "C:\" here, but "." in the run without
    // a drive above.
    const drivePath = `C:/${path}`;
    expect(relativeToAbsolute(drivePath)).toBe(win32.normalize(drivePath));
  },
);
