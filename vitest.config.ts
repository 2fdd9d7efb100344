import vue from "@vitejs/plugin-vue";
import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [vue()],
        test: { name: "unit", include: ["{src,scripts,i18n}/**/*.test.ts"], testTimeout: 30_000, hookTimeout: 30_000 },
      },
      {
        test: {
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: "e2e/templates.ts",
          setupFiles: "e2e/setup.ts",
          // Display and client pass from one file to the next.
          isolate: false,
          // A client keeps two cores busy while it starts.
          maxWorkers: "50%",
          sequence: { groupOrder: 1 },
          // Real windows on a machine with no core to spare can miss a moment. `npm test` names each second try.
          retry: 2,
          testTimeout: 90_000,
          hookTimeout: 90_000,
        },
      },
    ],
  },
});
