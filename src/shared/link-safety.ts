import firstPartyHosts from "./first-party-hosts.json";
import { punycodeDecode } from "./punycode";

/** The service's own domains; their subdomains count too. */
export const FIRST_PARTY_SUFFIXES: readonly string[] = Object.freeze([...firstPartyHosts.suffixes]);

export interface LinkAnalysis {
  /** The address as the URL parser writes it: this is what gets opened. */
  href: string;
  host: string;
  /** `host` with its internationalised labels decoded, so that a look-alike is seen as what it is. */
  hostDisplay: string;
  idn: boolean;
  /** A user name or password stands in front of the host, where it can pass for the host. */
  userinfo: boolean;
  /** The host that the visible text names, decoded; null when the text does not read as an address. */
  claimedHost: string | null;
  mismatch: boolean;
  firstParty: boolean;
  needsConfirm: boolean;
}

function readWebAddress(value: unknown): URL | null {
  const text = String(value ?? "").trim();
  if (!URL.canParse(text)) return null;
  const url = new URL(text);
  return url.protocol === "http:" || url.protocol === "https:" ? url : null;
}

/** The whole text must read as an address; the first group is its scheme, the second its host. */
const ADDRESS_TEXT = /^(https?:\/\/)?((?:[^\s/?#.@]+\.)+[^\s/?#.@]{2,}?)(?::[0-9]+)?(?:[/?#]\S*)?$/i;

/** The host that a link's visible text claims, or null when it claims none. */
export function claimedHost(text: unknown): string | null {
  const shown = String(text ?? "").trim();
  const [address, scheme, host = ""] = ADDRESS_TEXT.exec(shown) ?? [];
  if (!address) return null;
  if (scheme) return readWebAddress(address)?.hostname ?? null;
  // The parser would make 12.0.0.10 of a price or a version such as "12.10".
  const isNumber = /^[\d.]+$/.test(host) && host.split(".").length !== 4;
  return isNumber ? null : (readWebAddress(`https://${address}`)?.hostname ?? null);
}

function decodeLabel(label: string): string {
  if (!/^xn--/i.test(label)) return label;
  try {
    return punycodeDecode(label.slice(4)) || label;
  } catch {
    // Shown raw: a malformed label has no other form.
    return label;
  }
}

export function decodeHost(asciiHost: string): string {
  return asciiHost.split(".").map(decodeLabel).join(".");
}

export function isFirstPartyHost(host: unknown, extraHosts: readonly string[] = []): boolean {
  const name = String(host ?? "")
    .toLowerCase()
    .replace(/\.$/, "");
  if (!name) return false;
  return (
    FIRST_PARTY_SUFFIXES.some((suffix) => name === suffix || name.endsWith(`.${suffix}`)) ||
    extraHosts.some((extra) => extra.toLowerCase() === name)
  );
}

function comparable(host: string): string {
  return host
    .toLowerCase()
    .replace(/\.$/, "")
    .replace(/^www\./, "");
}

/** How a link may be opened, or null when it is no web address and must be refused. */
export function analyzeLink(href: unknown, text?: unknown, extraHosts?: readonly string[]): LinkAnalysis | null {
  const url = readWebAddress(href);
  if (!url) return null;
  const host = url.hostname.toLowerCase();
  const hostDisplay = decodeHost(host);
  const claimed = claimedHost(text);
  const mismatch = claimed !== null && comparable(claimed) !== comparable(host);
  const userinfo = url.username !== "" || url.password !== "";
  const firstParty = isFirstPartyHost(host, extraHosts);
  return {
    href: url.href,
    host,
    hostDisplay,
    idn: hostDisplay !== host,
    userinfo,
    claimedHost: claimed === null ? null : decodeHost(claimed),
    mismatch,
    firstParty,
    needsConfirm: !firstParty || mismatch || userinfo,
  };
}
