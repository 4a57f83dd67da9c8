const MARK = "-tamberlyn-page-";
const PAGE = "<title>Tamberlyn</title><script>document.bgColor=location.hash.slice(1,7)</script>";

/**
 * The browser names a window after what its first address says before the question mark, and shows that name until the
 * page has given a title. It remembers by it where windows of this kind stand; a dot would part groups from each other.
 */
const nameOf = (kind: string) => `text/html;Tamberlyn=${kind}`;

/** Under which the browser keeps the place of such windows. */
export const windowName = (kind: string) => `_${nameOf(kind)}`;

/**
 * A window starts on this page of one colour, so nothing flashes before the real page has painted, and the key in its
 * address tells which of the windows being opened it is.
 */
export function placeholderUrl({ kind, backgroundColor }: Placeholder, key: string): string {
  return `data:${nameOf(kind)}?,${PAGE}${backgroundColor.slice(0, 7)}${MARK}${key}`;
}

export interface Placeholder {
  kind: string;
  /** "#RRGGBB" */
  backgroundColor: string;
}

export function placeholderKey(url: string): string | null {
  const [page, key] = url.split(MARK);
  return page?.startsWith(`data:${nameOf("")}`) && key ? key : null;
}
