/*
 * Turns an artifact's type and content into the full HTML text for the preview frame. Whichever
 * way the page is put together, it leaves through wrapHtmlWithCsp, and a new branch must do the
 * same.
 */
import { type Artifact, wrapHtmlWithCsp } from "../artifacts";

const SVG_STYLE =
  "body { margin: 0; display: flex; justify-content: center; align-items: center; min-height: 100vh; background: #fff; } svg { max-width: 100%; height: auto; }";
const HTML_STYLE =
  "body { margin: 0; padding: 16px; font-family: system-ui, -apple-system, sans-serif; color: #1a1a1a; }";

/** The page that shows an artifact, which can load nothing and reach nobody. */
export function previewDocument({ type, content }: Pick<Artifact, "type" | "content">): string {
  if (type === "svg") {
    return wrapHtmlWithCsp(
      `<!DOCTYPE html><html><head><style>${SVG_STYLE}</style></head><body>${content}</body></html>`,
    );
  }
  // A whole page keeps its own head and styles. A fragment, such as a lone paragraph, gets a
  // charset, a viewport and HTML_STYLE around it.
  if (content.includes("<!DOCTYPE") || content.includes("<html")) return wrapHtmlWithCsp(content);
  const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><style>${HTML_STYLE}</style>`;
  return wrapHtmlWithCsp(`<!DOCTYPE html><html><head>${head}</head><body>${content}</body></html>`);
}
