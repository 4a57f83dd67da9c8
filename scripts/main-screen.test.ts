/*
 * Builds a tiny site in a temporary folder with the plugin and looks at the output in memory. The
 * entry reaches the main screen by a dynamic import, and that reaches `late.ts` by another, so
 * marked files can be told from unmarked ones. One known text is then looked up in the source map,
 * since the added line moves all the code below it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { build, type Rolldown } from "vite";
import { afterEach, expect, test } from "vitest";
import { compileWhileLoading } from "./main-screen";

/**
 * The two `.tsx` paths must end as those in the plugin's list do, or it throws and the build
 * fails.
 */
const pages = {
  "index.html": `<script type="module" src="/main.ts"></script>`,
  "main.ts": `import("./ui/app/shell/chat-page").then((page) => page.show());`,
  "ui/app/shell/chat-page.tsx": `import "../../agents/ossen/ossen-view";
    export const show = () => import("../../../late").then((late) => late.draw("of the main screen"));`,
  "ui/agents/ossen/ossen-view.tsx": `import "./ossen.css"; document.title = "Ossen";`,
  "ui/agents/ossen/ossen.css": "a { color: red }",
  "late.ts": `import "./late.css"; export const draw = (text: string) => document.write(text);`,
  "late.css": "b { color: red }",
};

let root = "";
afterEach(() => rmSync(root, { recursive: true, force: true }));

test("the browser is told first thing in a file of the start to compile it whole, and errors are still traced to their source", async () => {
  root = mkdtempSync(join(tmpdir(), "tamberlyn-pages-"));
  for (const [name, text] of Object.entries(pages)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  const result = await build({
    root,
    configFile: false,
    logLevel: "error",
    plugins: [compileWhileLoading()],
    build: { write: false, sourcemap: true },
  });
  const files = (result as Rolldown.RolldownOutput).output;
  const codeWith = (text: string) => files.find((file) => file.type === "chunk" && file.code.includes(text));
  const whole = /^\/\/# allFunctionsCalledOnLoad\n/;
  const mainScreen = codeWith("of the main screen") as Rolldown.OutputChunk;
  expect(mainScreen.code).toMatch(whole);
  // Only static imports are followed from the main screen, so this chunk stays unmarked.
  expect(codeWith("document.write")).toMatchObject({ code: expect.not.stringMatching(whole) });

  const before = mainScreen.code.split("of the main screen", 1)[0]?.split("\n") ?? [];
  const map = files.find(({ fileName }) => fileName === `${mainScreen.fileName}.map`) as Rolldown.OutputAsset;
  // Lines count from zero here: `originalLine: 1` is the second line of `chat-page.tsx`, where
  // `show` stands. Without the extra `;` in the mappings the lookup would be a line off.
  const spot = new SourceMap(JSON.parse(String(map.source))).findEntry(before.length - 1, before.at(-1)?.length ?? 0);
  expect(spot).toMatchObject({ originalSource: expect.stringContaining("chat-page.tsx"), originalLine: 1 });
});
