// The page with the bare virtual list, which benchmarks of long lists stand beside.
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import react from "@vitejs/plugin-react";
import { build } from "vite";
import { root } from "../scripts/setup.mjs";

/** Builds the page and gives its address. */
export async function bareList(outDir, rows) {
  const input = join(root, "bench/bare-list.html");
  await build({
    configFile: false,
    root: join(root, "bench"),
    base: "./",
    logLevel: "error",
    plugins: [react()],
    build: { outDir, rolldownOptions: { input } },
  });
  return `${pathToFileURL(join(outDir, "bare-list.html"))}?rows=${rows}`;
}
