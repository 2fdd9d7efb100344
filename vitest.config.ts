import { resolve } from "node:path";
import vue from "@vitejs/plugin-vue";
import { defineConfig } from "vitest/config";

/** These change time zone, home folder and the like, which belong to a process. For all others a thread is quicker. */
const NEED_A_PROCESS = [
  "{src/main,scripts}/**/*.test.ts",
  "src/engine/index.test.ts",
  "src/renderer/lib/times.test.ts",
];

export default defineConfig({
  test: {
    // Each engine that a test starts would compile its sources anew.
    env: { NODE_COMPILE_CACHE: resolve("node_modules/.cache/host") },
    testTimeout: 30_000,
    hookTimeout: 30_000,
    // A machine with no core to spare can miss a moment. `npm test` names each second try, and why it was needed.
    retry: 1,
    // As long as `eventually` waits: a busy machine takes more than the usual second.
    expect: { poll: { timeout: 60_000 } },
    projects: [
      {
        extends: true,
        plugins: [vue()],
        test: { name: "unit", include: ["{src,i18n}/**/*.test.ts"], exclude: NEED_A_PROCESS, pool: "threads" },
      },
      { extends: true, test: { name: "unit-in-process", include: NEED_A_PROCESS } },
      {
        extends: true,
        test: {
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: "e2e/wholeRun.ts",
          setupFiles: "e2e/setup.ts",
          // Display and client pass from one file to the next.
          isolate: false,
          // A client keeps two cores busy. More workers end no sooner, and make each test slower and less sure.
          maxWorkers: "50%",
          sequence: { groupOrder: 1 },
          // Only what hangs comes to these: each wait in a test has a limit of its own.
          testTimeout: 240_000,
          hookTimeout: 240_000,
        },
      },
    ],
  },
});
