import type { Plugin } from "vite";

/** What comes later wins, however exact the selectors before it are. */
const LAYERS = ["tokens", "kit", "groups"] as const;

/** A sheet's place decides its layer. What a package brings is something to build on, as the kit is. */
function layerOf(file: string): (typeof LAYERS)[number] {
  if (file.endsWith("/ui/core/look/tokens.css")) return "tokens";
  return file.includes("/ui/core/") || file.includes("/node_modules/") ? "kit" : "groups";
}

/** Puts every sheet into its layer, so that what a screen looks like doesn't depend on which sheet came first. */
export function styleLayers(): Plugin {
  return {
    name: "style-layers",
    enforce: "pre",
    transformIndexHtml: () => [
      { tag: "style", children: `@layer ${LAYERS.join(", ")};`, injectTo: "head-prepend" as const },
    ],
    transform: {
      filter: { id: { include: /\.css(?:$|\?)/, exclude: /[?&](?:raw|url)\b/ } },
      handler(code, id) {
        if (/^\s*@import\b/m.test(code)) this.error("A sheet is imported by a module, not by another sheet.");
        const [file = id] = id.replaceAll("\\", "/").split("?");
        return { code: `@layer ${layerOf(file)} {${code}\n}`, map: null };
      },
    },
  };
}
