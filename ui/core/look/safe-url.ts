const IMAGE_DATA = /^data:image\/(png|jpe?g|gif|webp|avif);/i;

/** A path of the page's own. "//host" and "/\host" would name another computer. */
const isOwnPath = (address: string) => /^(#|\?|\/(?![/\\]))/.test(address);

function cleaned(address: unknown): string {
  return typeof address === "string" ? address.replace(/[\t\r\n]/g, "").trim() : "";
}

const hasScheme = (address: string, ...schemes: string[]) => {
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(address)?.[1]?.toLowerCase();
  return scheme !== undefined && schemes.includes(scheme) && URL.canParse(address);
};

/** The address that a link may open, or null. */
export function safeLinkUrl(address: unknown): string | null {
  const url = cleaned(address);
  return isOwnPath(url) || hasScheme(url, "http", "https", "mailto") ? url : null;
}

/** The address that a picture may be loaded from, or null. */
export function safeImageUrl(address: unknown): string | null {
  const url = cleaned(address);
  return isOwnPath(url) || IMAGE_DATA.test(url) || hasScheme(url, "http", "https") ? url : null;
}
