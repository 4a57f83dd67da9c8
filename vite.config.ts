import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig, type Rolldown, type UserConfig } from "vite";
import { slimEmojiFont } from "./scripts/emoji-font.ts";
import { compileWhileLoading, modulesOfMainScreen, preloadMainScreen } from "./scripts/main-screen.ts";
import { styleLayers } from "./scripts/style-layers.ts";
import { refuseReservedPageEnv } from "./src/shared/reserved-env-keys-build.ts";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/**
 * Being loaded does nothing by itself in a module of the pages, save in these. So what the index of a group names comes
 * along only where it is used, and every screen loads its own part.
 */
const ACTS_WHEN_LOADED = /\/(?:main|index)\.tsx?$|\/(?:schema-policy|early-session)\.ts$/;
const SHARED_BY_SCREENS = /\/ui\/core\/|\/node_modules\/(?:lucide-react|zustand)\//;
const isPageModule = (id: string) => id.startsWith(at("ui")) && /\.tsx?$/.test(id);

type CodeSplitting = Rolldown.OutputOptions["codeSplitting"];

const pages = (codeSplitting?: CodeSplitting): UserConfig => ({
  root: at("ui/static"),
  base: "./",
  publicDir: at("ui/static/public"),
  resolve: {
    alias: [
      { find: /^@shared\//, replacement: `${at("src/shared")}/` },
      { find: /^@core$/, replacement: at("ui/core/index.ts") },
      { find: /^\/app\//, replacement: `${at("ui/app")}/` },
    ],
  },
  plugins: [
    react(),
    styleLayers(),
    preloadMainScreen(),
    compileWhileLoading(),
    slimEmojiFont(),
    refuseReservedPageEnv(),
  ],
  // Whoever uses this computer can ask the server, and beside the pages lie keys and databases of the one who runs it.
  server: { host: "127.0.0.1", strictPort: false, fs: { allow: ["ui", "src/shared", "node_modules"].map(at) } },
  build: {
    outDir: at("dist/pages"),
    emptyOutDir: true,
    target: "chrome120",
    sourcemap: true,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      // A package's words to a compiler that nobody uses here.
      onLog: (level, log, tell) => log.code !== "MODULE_LEVEL_DIRECTIVE" && tell(level, log),
      output: { codeSplitting },
      treeshake: { moduleSideEffects: (id) => !isPageModule(id) || ACTS_WHEN_LOADED.test(id) },
    },
  },
});

/**
 * What comes in one file, since each costs the page more than its few kilobytes. Large ones are worth their cost: they are
 * compiled side by side.
 */
async function fewFiles(): Promise<CodeSplitting> {
  const mainScreen = await modulesOfMainScreen(pages());
  return {
    groups: [
      { name: "react", test: /\/node_modules\/(?:react|react-dom|scheduler)\// },
      { name: "packages", test: /\/node_modules\//, tags: ["$initial"], includeDependenciesRecursively: false },
      { name: "start", tags: ["$initial"], includeDependenciesRecursively: false },
      { name: "main-screen", test: (id) => mainScreen.has(id), includeDependenciesRecursively: false },
      { name: "common", test: SHARED_BY_SCREENS, minShareCount: 3, maxModuleSize: 20_000 },
    ],
  };
}

/** The pages. The host and the engine are built by scripts/build.mjs. */
export default defineConfig(async ({ command }) => pages(command === "build" ? await fewFiles() : undefined));
