/*
 * Checks how a link is judged by its address and its visible text before it is opened. The cases
 * go from the parts to the whole: decoding an encoded host, telling first-party hosts, reading a
 * host out of visible text, and last `analyzeLink`, which joins all three. The engine's host is
 * first-party just where it is passed as an extra host, so the link cases hand it in with each
 * call.
 */
import { describe, expect, it } from "vitest";
import { analyzeLink, claimedHost, decodeHost, FIRST_PARTY_SUFFIXES, isFirstPartyHost } from "./link-safety";

const OURS = FIRST_PARTY_SUFFIXES[0] ?? "";
const ENGINE = "engine.test";

// The first letter of "аpple.example" is Cyrillic, so the parser encodes it although it looks like
// plain Latin.
it.each(["bücher.example", "аpple.example", "日本語.jp", "façade.xn--fiqs8s", "ひとつ.屋根-の.example", "😀.example"])(
  "%s is shown as it was before the URL parser encoded it",
  (host) => {
    const ascii = new URL(`https://${host}`).hostname;
    expect(ascii).toContain("xn--");
    // Both sides are decoded because "façade.xn--fiqs8s" comes with one label already encoded;
    // compared with the raw host, that sample would fail.
    expect(decodeHost(ascii)).toBe(decodeHost(host));
    expect(decodeHost(ascii)).not.toContain("xn--");
  },
);

// Each malformed sample fails in its own way: "!" is no digit, the run of nines ends before a
// digit below the threshold, nothing follows the bare prefix, and a leading hyphen is read as a
// digit.
it.each(["plain.example", "xn--!!!.com", "xn--99999999999.example", "xn--.example", "xn---a.example"])(
  "%s has no other form",
  (host) => {
    expect(decodeHost(host)).toBe(host);
  },
);

it("first-party are the service's domains, their subdomains and exactly the named hosts", () => {
  const extra = [ENGINE.toUpperCase()];
  for (const host of [OURS, `releases.${OURS}`, `${OURS.toUpperCase()}.`, ENGINE])
    expect(isFirstPartyHost(host, extra), host).toBe(true);
  // `evil${OURS}` lacks the dot before the suffix, and `x.${ENGINE}` shows that extra hosts,
  // unlike the suffixes, don't cover their subdomains.
  for (const host of ["", `evil${OURS}`, `${OURS}.evil.test`, `x.${ENGINE}`])
    expect(isFirstPartyHost(host, extra), host).toBe(false);
  expect(isFirstPartyHost(ENGINE)).toBe(false);
});

it.each([
  ["https://Docs.test/a?b=c#d", "docs.test"],
  ["docs.test", "docs.test"],
  [" docs.test:8080/a ", "docs.test"],
  ["10.0.0.12", "10.0.0.12"],
  ["https://12.10", "12.0.0.10"],
  ...["hello world", "e.g. this", "v1.5", "v1.5 notes", "", undefined].map((text) => [text, null]),
  ...["12.10", "19.99", "1.2.10", "12.10:30", "999.1.1.10", "mira@docs.test"].map((text) => [text, null]),
])("the text %j claims %s", (text, host) => {
  expect(claimedHost(text)).toBe(host);
});

describe("a link", () => {
  it.each(["javascript:alert(1)", "file:///etc/passwd", "data:text/html,x", "mailto:a@b.test", "not a url", "", null])(
    "to %j is refused",
    (href) => {
      expect(analyzeLink(href, "x")).toBeNull();
    },
  );

  // The two "аpple.test" rows differ in the text alone: Latin letters claim another host, Cyrillic
  // ones the same.
  it.each<[string, string | undefined, object]>([
    ["https://docs.test/a?b=c", "the docs", { hostDisplay: "docs.test", mismatch: false, needsConfirm: true }],
    [`https://releases.${OURS}/1`, "download", { firstParty: true, needsConfirm: false }],
    [`https://${ENGINE}:8443/x`, undefined, { firstParty: true, needsConfirm: false }],
    ["https://bücher.test", "x", { host: "xn--bcher-kva.test", hostDisplay: "bücher.test", idn: true }],
    ["https://evil.test/x", `${OURS}/login`, { mismatch: true, claimedHost: OURS, needsConfirm: true }],
    ["https://evil.test/x", "bank.test", { mismatch: true, claimedHost: "bank.test" }],
    [`https://${OURS}/x`, "https://evil.test", { firstParty: true, mismatch: true, needsConfirm: true }],
    ["https://аpple.test", "apple.test", { mismatch: true, claimedHost: "apple.test" }],
    ["https://аpple.test", "аpple.test", { mismatch: false, claimedHost: "аpple.test" }],
    ["https://WWW.Docs.test/a", "docs.test/a", { mismatch: false, host: "www.docs.test" }],
    [`https://${OURS}@evil.test/`, "x", { host: "evil.test", userinfo: true, needsConfirm: true }],
    [`https://${OURS}/prices`, "12.10", { mismatch: false, needsConfirm: false }],
    [" https://Docs.test ", "x", { href: "https://docs.test/" }],
  ])("to %s shown as %j", (href, text, expected) => {
    // `toMatchObject` compares just the fields that a row names, so each row states what matters
    // to it.
    expect(analyzeLink(href, text, [ENGINE])).toMatchObject(expected);
  });
});
