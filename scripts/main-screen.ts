import { build, type Plugin, type Rolldown, type UserConfig } from "vite";

/** What nearly everybody sees first, and what it shows of an agent. */
const MAIN_SCREEN = ["/ui/app/shell/chat-page.tsx", "/ui/agents/ossen/ossen-view.tsx"];
/** Without them the first texts stand in another font for a moment. */
const FONTS = /\/(?:lato-latin-(?:400|700)|geist-mono-latin-wght)-normal-[^/]+\.woff2$/;

type Bundle = Rolldown.OutputBundle;

/** The files that the page loads by itself, and those that it needs besides for the main screen. */
function filesAtStart(bundle: Bundle): { own: Rolldown.OutputChunk[]; mainScreen: Rolldown.OutputChunk[] } {
  const chunks = Object.values(bundle).filter((file) => file.type === "chunk");
  const reached = new Set<Rolldown.OutputChunk>();
  const reach = (chunk: Rolldown.OutputChunk) => {
    if (reached.has(chunk)) return;
    reached.add(chunk);
    for (const file of chunk.imports) {
      const next = bundle[file];
      if (next?.type === "chunk") reach(next);
    }
  };
  for (const chunk of chunks) if (chunk.isEntry) reach(chunk);
  const own = [...reached];
  for (const part of MAIN_SCREEN) {
    const chunk = chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(part)));
    if (!chunk) throw new Error(`${part} is in no file of the build`);
    reach(chunk);
  }
  return { own, mainScreen: [...reached].slice(own.length) };
}

/**
 * The modules that the main screen needs, so that they can come in one file: each file costs the start more than what it
 * holds. Only a build knows them, since most of what the groups' indexes name is left out, so this is a build for nothing else.
 */
export async function modulesOfMainScreen(config: UserConfig): Promise<Set<string>> {
  const result = await build({
    ...config,
    configFile: false,
    logLevel: "error",
    build: { ...config.build, write: false, minify: false, sourcemap: false },
  });
  if (!("output" in result)) throw new Error("The pages are built once");
  const bundle = Object.fromEntries(result.output.map((file) => [file.fileName, file]));
  return new Set(filesAtStart(bundle).mainScreen.flatMap(({ moduleIds }) => moduleIds));
}

function linkTo(tag: string): string {
  const file = /(?:src|href)="([^"]+)"/.exec(tag)?.[1];
  if (tag.includes("stylesheet")) return `<link rel="preload" as="style" crossorigin href="${file}">`;
  if (tag.includes("module")) return `<link rel="modulepreload" crossorigin href="${file}">`;
  return `<link rel="preload" as="script" href="${file}">`;
}

/**
 * Names the page's own files before the first of the small scripts that hold it up, so that all are on their way meanwhile.
 * Under a policy in the page itself, the browser doesn't look ahead for them.
 */
function fetchAtOnce(html: string): string {
  const own = /<(?:script|link rel="(?:modulepreload|stylesheet)")[^>]*>/g;
  const links = (html.match(own) ?? []).map((tag) => `${linkTo(tag)}\n    `);
  return html.replace("<script", `${links.join("")}<script`);
}

/** Names the main screen's files in the page, for `preload.js` to fetch before the page's own code asks for them. */
export function preloadMainScreen(): Plugin {
  return {
    name: "preload-main-screen",
    transformIndexHtml: {
      order: "post",
      handler(html, { bundle }) {
        if (!bundle) return;
        const files = new Set<string>();
        for (const { fileName, viteMetadata } of filesAtStart(bundle).mainScreen) {
          files.add(fileName);
          for (const sheet of viteMetadata?.importedCss ?? []) if (!html.includes(sheet)) files.add(sheet);
        }
        for (const file of Object.keys(bundle)) if (FONTS.test(file)) files.add(file);
        return {
          html: fetchAtOnce(html),
          tags: [
            { tag: "meta", attrs: { name: "main-screen", content: [...files].join(" ") }, injectTo: "head-prepend" },
          ],
        };
      },
    },
  };
}

/** Has to be the first thing in a file. */
const COMPILE_ALL = "//# allFunctionsCalledOnLoad\n";

/**
 * Has the browser compile these files whole while they come, on threads of their own. Otherwise the page's thread stops at
 * each function that is called for the first time.
 */
export function compileWhileLoading(): Plugin {
  return {
    name: "compile-while-loading",
    enforce: "post",
    generateBundle: {
      order: "post",
      handler(_options, bundle) {
        const { own, mainScreen } = filesAtStart(bundle);
        for (const chunk of [...own, ...mainScreen]) {
          chunk.code = COMPILE_ALL + chunk.code;
          const map = bundle[`${chunk.fileName}.map`];
          // A line more.
          if (map?.type === "asset") map.source = String(map.source).replace('"mappings":"', '"mappings":";');
        }
      },
    },
  };
}
