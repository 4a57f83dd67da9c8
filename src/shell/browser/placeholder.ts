const MARK = "-tamberlyn-page-";

/**
 * The page is the same for all windows of a kind, because the browser remembers their place by it. In that name a dot would
 * part groups from each other.
 */
const pageOf = (kind: string) =>
  `text/html,<title>Tamberlyn</title><${kind}><script>document%2EbgColor=location%2Ehash%2Eslice(1,7)</script>`;

/** Under which the browser keeps the place of such windows. */
export const windowName = (kind: string) => `_${pageOf(kind)}`;

/**
 * A window starts on this page of one colour, so nothing flashes before the real page has painted, and the key in its
 * address tells which of the windows being opened it is.
 */
export function placeholderUrl({ kind, backgroundColor }: Placeholder, key: string): string {
  return `data:${pageOf(kind)}${backgroundColor.slice(0, 7)}${MARK}${key}`;
}

export interface Placeholder {
  kind: string;
  /** "#RRGGBB" */
  backgroundColor: string;
}

export function placeholderKey(url: string): string | null {
  const [page, key] = url.split(MARK);
  return page?.startsWith("data:text/html,<title>") && key ? key : null;
}
