/** Runs before each test file. The worker process stays the same for several files. */
import { afterEach, beforeEach } from "vitest";
import { beginTest, endTest } from "./reuse.ts";
import "./surroundings.ts";

beforeEach(beginTest);
afterEach(({ task }) => endTest(task.result?.state !== "fail"));
