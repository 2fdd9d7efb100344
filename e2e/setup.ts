/** Runs before each file, in a worker that outlasts it. */
import { afterEach } from "vitest";
import { endTest } from "./reuse.ts";
import "./surroundings.ts";

afterEach(({ task }) => endTest(task.result?.state !== "fail"));
