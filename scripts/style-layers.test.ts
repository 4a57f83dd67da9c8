/*
 * Builds a page with Vite in a temporary folder, with the plugin as its only one, and reads the
 * written files back. The dynamic import puts the second sheet into a file of its own, so the
 * wrapping is checked for a sheet that loads late as well as for the first.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import { expect, onTestFinished, test } from "vitest";
import { styleLayers } from "./style-layers";

test("every sheet of a built page stands in a layer, whose order the page names first", async () => {
  const root = mkdtempSync(join(tmpdir(), "tamberlyn-styles-"));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  writeFileSync(join(root, "index.html"), '<head></head><script type="module" src="./page.js"></script>');
  writeFileSync(join(root, "page.js"), 'import "./page.css"; import("./late.js");');
  writeFileSync(join(root, "late.js"), 'import "./late.css"; console.log("late");');
  writeFileSync(join(root, "page.css"), ".page { color: red }");
  writeFileSync(join(root, "late.css"), ".late { color: red }");
  await build({ root, configFile: false, logLevel: "silent", plugins: [styleLayers()] });

  const assets = join(root, "dist/assets");
  const sheets = readdirSync(assets).filter((file) => file.endsWith(".css"));
  expect(sheets).toHaveLength(2);
  for (const sheet of sheets)
    expect(readFileSync(join(assets, sheet), "utf8")).toMatch(/^@layer groups\{[^{}]*\{[^{}]*\}\}\s*$/);
  // CSS ranks layers by their first mention. Without this line at the head, a sheet of groups that
  // loads first would put its layer lowest.
  expect(readFileSync(join(root, "dist/index.html"), "utf8")).toMatch(/<head>\s*<style>@layer tokens, kit, groups;/);
});
