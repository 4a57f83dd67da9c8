import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { refuseReservedPageEnv } from "./src/shared/reserved-env-keys-build.ts";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The pages. The host and the engine are built by scripts/build.mjs. */
export default defineConfig({
  root: at("ui/static"),
  base: "./",
  publicDir: at("ui/static/public"),
  resolve: {
    alias: [
      { find: /^@shared\//, replacement: `${at("src/shared")}/` },
      { find: /^@core$/, replacement: at("ui/core/index.ts") },
      { find: /^\/app\//, replacement: `${at("ui")}/` },
    ],
  },
  plugins: [react(), refuseReservedPageEnv()],
  server: { host: "127.0.0.1", strictPort: false, fs: { allow: [at(".")] } },
  build: {
    outDir: at("dist/pages"),
    emptyOutDir: true,
    target: "chrome120",
    sourcemap: true,
    chunkSizeWarningLimit: 4000,
  },
});
