/*
 * Checks an app's screen as the broker answers with it, and rewrites its HTML so that the
 * program's own policy governs it. validateMcpAppResource turns an unknown answer into a typed
 * resource or throws at the first rule that fails, and verifyMcpAppResourceHash compares the HTML
 * with the declared hash. That hash covers the text as received, so it has to be checked before
 * sanitizeMcpAppDocument, whose output differs from its input.
 */
import { isRecord } from "@shared/is-record";
import { canonicalUiAddress } from "./ui-address";

export const MCP_APP_MIME_TYPE = "text/html;profile=mcp-app";
const MAX_HTML_BYTES = 2 * 1024 * 1024;

/** A signed screen of an app. */
export interface McpAppResource {
  appId: string;
  appName: string;
  appVersion: string;
  publisherId: string;
  resourceUri: string;
  html: string;
  sha256: string;
  prefersBorder?: boolean;
}

/**
 * A field outside this list is refused even when it is empty, and each one in it has to be there
 * as an empty list.
 */
const CSP_FIELDS = ["connectDomains", "resourceDomains", "frameDomains", "baseUriDomains"];

const isTextUpTo = (value: unknown, max: number): value is string =>
  typeof value === "string" && value.length >= 1 && value.length <= max;

const bytesOf = (text: string) => new TextEncoder().encode(text);

function check(holds: boolean, failure: string): asserts holds {
  if (!holds) throw new Error(failure);
}

/** Apps get no outside origin, so a policy that names one was not written for this program. */
function checkPolicy(csp: unknown): void {
  check(isRecord(csp), "The MCP App resource is missing its enforced CSP policy.");
  const strange = Object.keys(csp).find((field) => !CSP_FIELDS.includes(field));
  check(strange === undefined, `The MCP App resource contains unsupported CSP field ${strange}.`);
  for (const field of CSP_FIELDS) {
    const domains = csp[field];
    check(
      Array.isArray(domains) && domains.length === 0,
      `MCP App ${field} is unavailable in the self-contained pilot.`,
    );
  }
}

/** The screen in the engine's answer; throws what is wrong with it. */
export function validateMcpAppResource(answer: unknown, appId: string, expectedUri?: string): McpAppResource {
  const resource = isRecord(answer) ? answer["resource"] : undefined;
  check(isRecord(resource), "The MCP App broker returned an invalid response.");
  const { appName, appVersion, publisherId, resourceUri, mimeType, html, sha256, csp, prefersBorder } = resource;
  check(resource["appId"] === appId, "The MCP App broker returned the wrong app identity.");
  check(
    isTextUpTo(appName, 200) && isTextUpTo(appVersion, 100) && isTextUpTo(publisherId, 200),
    "The MCP App broker returned invalid signed identity metadata.",
  );
  const canonical = canonicalUiAddress(resourceUri);
  check(canonical !== null && canonical === resourceUri, "The MCP App broker returned an invalid ui:// resource URI.");
  check(
    expectedUri === undefined || canonicalUiAddress(expectedUri) === canonical,
    "The MCP App resource does not match the installed manifest.",
  );
  check(mimeType === MCP_APP_MIME_TYPE, "The MCP App resource must use text/html;profile=mcp-app.");
  check(typeof html === "string" && !html.includes("\0"), "The MCP App resource body is invalid.");
  // UTF-8 never takes fewer bytes than a string has UTF-16 units, so the length alone turns away
  // much oversized text before it is encoded. The byte count is still needed for text such as `é`,
  // which has one unit but two bytes.
  check(
    html.length <= MAX_HTML_BYTES && bytesOf(html).length <= MAX_HTML_BYTES,
    "The MCP App resource exceeds the 2 MiB client limit.",
  );
  // Lower case is required because verifyMcpAppResourceHash writes its own digits that way and
  // compares the texts.
  check(typeof sha256 === "string" && /^[0-9a-f]{64}$/.test(sha256), "The MCP App resource hash is invalid.");
  checkPolicy(csp);
  check(prefersBorder === undefined || typeof prefersBorder === "boolean", "The MCP App border preference is invalid.");
  return { appId, appName, appVersion, publisherId, resourceUri: canonical, html, sha256, prefersBorder };
}

export async function verifyMcpAppResourceHash({ html, sha256 }: McpAppResource): Promise<void> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytesOf(html)));
  // Without the padding a byte of 10 would give `a` instead of `0a`, and the digest could not
  // match.
  const hex = [...digest].map((byte) => byte.toString(16).padStart(2, "0")).join("");
  check(hex === sha256, "The MCP App resource failed its client integrity check.");
}

const POLICY =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; media-src data: blob:; connect-src 'none'; font-src 'none'; frame-src 'none'; child-src 'none'; worker-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'; manifest-src 'none'";
/**
 * The policy stands first because a policy in a meta element does not apply to what comes before
 * it.
 */
const OWN_METAS = [
  { "http-equiv": "Content-Security-Policy", content: POLICY },
  { "http-equiv": "x-dns-prefetch-control", content: "off" },
  { name: "referrer", content: "no-referrer" },
];
const OVERRULED = /^(content-security-policy|refresh|x-dns-prefetch-control)$/i;

/** The document with our policy in front of everything, and without what could weaken it or lead elsewhere. */
export function sanitizeMcpAppDocument(html: string): string {
  // Parsing this way runs no scripts, and yields a head even when the text has none, so the metas
  // have a place to go.
  const parsed = new DOMParser().parseFromString(html, "text/html");
  for (const base of parsed.querySelectorAll("base")) base.remove();
  for (const meta of parsed.querySelectorAll("meta")) {
    const isReferrer = meta.name.trim().toLowerCase() === "referrer";
    if (isReferrer || OVERRULED.test(meta.httpEquiv.trim())) meta.remove();
  }
  const metas = OWN_METAS.map((attributes) => {
    const meta = parsed.createElement("meta");
    for (const [name, value] of Object.entries(attributes)) meta.setAttribute(name, value);
    return meta;
  });
  parsed.head.prepend(...metas);
  // outerHTML leaves the doctype out, and without one the browser would lay the page out in quirks
  // mode.
  return `<!doctype html>\n${parsed.documentElement.outerHTML}`;
}
