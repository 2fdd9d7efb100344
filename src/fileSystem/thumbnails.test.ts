/*
 * Runs makeThumbnail with real child processes and checks how it treats two kinds of failure. One
 * that comes from the picture is remembered under the target's path while the module stays loaded;
 * one whose error output names the temporary copy is not, so the next call starts a process again.
 * The tests use different targets, so a failure remembered in one cannot affect the other.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inflateRawSync } from "node:zlib";
import { expect, onTestFinished, test } from "vitest";
import { makeThumbnail } from "./thumbnails.ts";

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-thumbnails-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

/** 8000 x 8000 pixels of one colour in a kilobyte. The decoder needs 1.2 GB for them. */
const HUGE = inflateRawSync(
  Buffer.from(
    "Y2BgkEkrqSxILMtMY2BgYMjNTDMEsXMzE0H8a7mpJYkMEKCYkZJTBGUzFGQmlzCgAaXMnPxkEMPFgYGRgREs9gtKMzCbMzAwKGdm5oGtAYuKZualpTJBeYllBoYgJl9BZkkuXElYZkFRAQMDg0VmQXI+AwMDT2KZoXOjPViTSGZxQSrEcHkHCGYQKMisyARbx8HBwcDAIJZZkAtzPyMDI3MjEzMDA7N9bkpiiRADF5f9Z7v6z98mCFzINFrGJijUcoyzfV7lsyYHBobE82dclfYZT5nS9e7cSasKg0nXeiO2tapP089J7jPQCswttVf0OK0WN9+nZevUZ2qzrvm8Dc5NO1S++19novPN2SUZu2f/8ly9vsPyQYRjlsV3xYlsLoXH/Vb8cvq8+KJzgqpRkdF9g6TzZ4LiJs5dsnNu5Jr+jCeritJvrdnUUrs9cMbEpvsloTqp00V2tBx7tpxT9pdVzNvClDcqpxy07pw4dDt36i7xA18UFaQKDuuovDdTnrg+p5xz2clCp6A/dV9eNr651mzq/lJhoqoUO08yWXYcSVBqFZ/88HFbVuYK4Zlhc6b4nbq0Svbv+1kGV9mZy8sNdBktnK4ef+k270LtiRXBD0Y9QoJH4mnskQIa+wEA",
    "base64",
  ),
);

test("no thumbnail is made of a small file whose picture needs gigabytes, and it is not tried again", async () => {
  const folder = makeFolder();
  const [source, target] = [join(folder, "a.avif"), join(folder, "a.webp")];
  writeFileSync(source, HUGE);
  await expect(makeThumbnail(source, target)).rejects.toMatchObject({ signal: "SIGKILL" });
  const begun = performance.now();
  // This call finds the target in the set of failures and throws before it starts a process, hence
  // the tight time limit below.
  await expect(makeThumbnail(source, target)).rejects.toThrow("Failed before");
  expect(performance.now() - begun).toBeLessThan(100);
});

test("a thumbnail that cannot be written is tried again", async () => {
  const source = join(makeFolder(), "a.svg");
  writeFileSync(source, '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"/>');
  // The folder exists, so mkdir succeeds and the failure comes from the child, whose message
  // contains the path of the temporary copy.
  const make = () => makeThumbnail(source, "/proc/self/a.webp"); // nobody can write there
  for (let time = 0; time < 2; time++) await expect(make()).rejects.toThrow("unable to open for write");
});
