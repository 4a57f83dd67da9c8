import { escapeHtml } from "../drawn/html";

const MARK = "tamberlyn-page-";

/**
 * A window starts on this page of one colour, so nothing flashes before the real page has painted, and the key in its
 * address tells which of the windows being opened it is.
 */
export function placeholderUrl(page: { key: string; title: string; backgroundColor: string }): string {
  const html = `<!doctype html><html style="background:${escapeHtml(page.backgroundColor)}"><title>${escapeHtml(page.title)}</title>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}#${MARK}${page.key}`;
}

export function placeholderKey(url: string): string | null {
  const at = url.lastIndexOf(`#${MARK}`);
  return url.startsWith("data:text/html") && at > 0 ? url.slice(at + 1 + MARK.length) : null;
}
