/** Runs before each file, in a worker that outlasts it. */
import { afterEach, beforeEach } from "vitest";
import { beginTest, endTest } from "./reuse.ts";
import "./surroundings.ts";

beforeEach(beginTest);
afterEach(({ task }) => endTest(task.result?.state !== "fail"));
