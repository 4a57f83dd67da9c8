import type { Plugin } from "vite";

/** What nearly everybody sees first, and what it shows of an agent. */
const MAIN_SCREEN = ["/ui/app/shell/chat-page.tsx", "/ui/agents/ossen/ossen-view.tsx"];
/** Without them the first texts stand in another font for a moment. */
const FONTS = /\/lato-latin-(?:400|700)-normal-[^/]+\.woff2$/;

/** Names the main screen's files in the page, for `preload.js` to fetch before the page's own code asks for them. */
export function preloadMainScreen(): Plugin {
  return {
    name: "preload-main-screen",
    transformIndexHtml: {
      order: "post",
      handler(html, { bundle }) {
        if (!bundle) return;
        const files = new Set<string>();
        const add = (file: string) => {
          const chunk = bundle[file];
          if (chunk?.type !== "chunk" || files.has(file) || html.includes(file)) return;
          files.add(file);
          for (const sheet of chunk.viteMetadata?.importedCss ?? []) if (!html.includes(sheet)) files.add(sheet);
          chunk.imports.forEach(add);
        };
        for (const part of MAIN_SCREEN) {
          const chunk = Object.values(bundle).find(
            (output) => output.type === "chunk" && output.moduleIds.some((id) => id.endsWith(part)),
          );
          if (!chunk) throw new Error(`${part} is in no file of the build`);
          add(chunk.fileName);
        }
        for (const file of Object.keys(bundle)) if (FONTS.test(file)) files.add(file);
        return [
          { tag: "meta", attrs: { name: "main-screen", content: [...files].join(" ") }, injectTo: "head-prepend" },
        ];
      },
    },
  };
}
