import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const alias = [
  { find: /^@shared\//, replacement: `${at("src/shared")}/` },
  { find: /^@core$/, replacement: at("ui/core/index.ts") },
];
/** Only how long to wait for what does come: a loaded machine takes its time. */
const patience = { testTimeout: 180_000, hookTimeout: 180_000, expect: { poll: { timeout: 20_000 } } };

export default defineConfig({
  test: {
    projects: [
      {
        resolve: { alias },
        test: {
          name: "node",
          environment: "node",
          include: ["{src,engine,scripts}/**/*.test.ts"],
          setupFiles: [at("scripts/test-patience.ts")],
          ...patience,
        },
      },
      {
        resolve: { alias },
        test: {
          name: "pages",
          environment: "jsdom",
          include: ["ui/**/*.test.{ts,tsx}"],
          setupFiles: [at("scripts/test-patience.ts"), at("ui/core/test-page.ts")],
          ...patience,
        },
      },
      {
        resolve: { alias },
        // Each file starts an engine and a browser of its own; more than a few at a time only slow each other down.
        test: {
          name: "e2e",
          environment: "node",
          include: ["e2e/**/*.test.ts"],
          globalSetup: [at("e2e/build-first.ts")],
          setupFiles: [at("scripts/test-patience.ts"), at("e2e/leave-evidence.ts")],
          ...patience,
          fileParallelism: true,
          maxWorkers: 3,
        },
      },
    ],
  },
});
