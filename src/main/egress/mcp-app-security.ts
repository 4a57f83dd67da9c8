/**
 * What the windows' pages and the frames inside them may reach. Frames show documents that the application did not
 * write, so everything not named here is refused.
 */

export const SANDBOX_FRAME_FILE = "sandbox-frame.html";

export interface RendererContext {
  /** Where the development page server runs, when one does. */
  devServerUrl?: string;
  /** The file address of the packaged pages' entry page. */
  productionEntryUrl?: string;
}

function parse(address: unknown, base?: string): URL | null {
  return typeof address === "string" && address && URL.canParse(address, base) ? new URL(address, base) : null;
}

/** Whether the address is the application's own page: the entry page with any fragment, or the development server's. */
export function isTrustedRendererUrl(rawUrl: unknown, devServerUrl?: string, productionEntryUrl?: string): boolean {
  const url = parse(rawUrl);
  if (!url) return false;
  if (url.protocol === "file:") {
    const entry = parse(productionEntryUrl);
    if (entry?.protocol !== "file:" || entry.host) return false;
    return !url.host && !url.search && url.pathname === entry.pathname;
  }
  const server = parse(devServerUrl);
  // Compared whole, since a foreign address can begin like the server's, and by scheme, since a blob: address has the
  // origin of the page that made it.
  return (
    server !== null &&
    /^https?:$/.test(server.protocol) &&
    url.protocol === server.protocol &&
    url.origin === server.origin
  );
}

/** The exact address of the page in which every executable document is shown, or null when it is not known. */
export function sandboxFrameUrl(devServerUrl?: string, productionEntryUrl?: string): string | null {
  const url = devServerUrl
    ? parse(`/${SANDBOX_FRAME_FILE}`, devServerUrl)
    : productionEntryUrl && parse(SANDBOX_FRAME_FILE, productionEntryUrl);
  return url ? url.href : null;
}

/** Whether a frame inside a window may go to the address. */
export function isAllowedSubframeNavigation(rawUrl: unknown, context?: RendererContext): boolean {
  // Inert in a frame that is sandboxed to an opaque origin.
  if (rawUrl === "about:srcdoc" || rawUrl === "about:blank") return true;
  const relay = context && sandboxFrameUrl(context.devServerUrl, context.productionEntryUrl);
  return typeof relay === "string" && rawUrl === relay;
}

export function shouldGrantRendererPermission({
  permission,
  isMainFrame,
  requestingUrl,
  devServerUrl,
  productionEntryUrl,
}: RendererContext & { permission: string; isMainFrame: boolean; requestingUrl: string }): boolean {
  return (
    permission === "clipboard-sanitized-write" &&
    isMainFrame === true &&
    isTrustedRendererUrl(requestingUrl, devServerUrl, productionEntryUrl)
  );
}
