/**
 * Splits the address of a GitHub pull request into repository and number, and takes the state only
 * if it is a known one.
 */
const PR_STATES = ["draft", "open", "merged", "closed"] as const;

export interface PrLink {
  /** "owner/name". */
  repo: string;
  number: number;
  url: string;
  state: (typeof PR_STATES)[number] | "unknown";
}

/**
 * The whole address must match: "/pull/012", "/pull/12/files" and a repository named ".." are all
 * refused.
 */
const PR_URL =
  /^https:\/\/github\.com\/([A-Za-z0-9][A-Za-z0-9-]{0,38})\/(?!\.{1,2}\/)([A-Za-z0-9._-]{1,100})\/pull\/([1-9]\d{0,9})$/;

/** Null for every address but that of a pull request itself. */
export function parsePrLink(url: unknown, state?: unknown): PrLink | null {
  const parts = typeof url === "string" && url.length <= 300 ? PR_URL.exec(url) : null;
  if (!parts) return null;
  return {
    repo: `${parts[1]}/${parts[2]}`,
    number: Number(parts[3]),
    url: parts[0],
    state: PR_STATES.find((known) => known === state) ?? "unknown",
  };
}
