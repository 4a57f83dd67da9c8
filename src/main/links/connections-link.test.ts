import { describe, expect, test } from "vitest";
import { connectReturnTo, parseConnectionsDeepLink } from "./connections-link";

/**
 * 42 letters and an underscore make 43 characters, within the 20 to 256 that a ticket may have.
 */
const TICKET = `${"A".repeat(42)}_`;

// A path segment that is no slug, such as `-lead`, costs the link its provider but not its
// acceptance. In `a/b?provider=gh%5F2` the decoded query value wins over the segment `a`.
test.each<[string, object]>([
  ["qor://connections", { kind: "open", provider: null }],
  ["qor://connections/?", { kind: "open", provider: null }],
  ["QOR://Connections/GitHub", { kind: "open", provider: "GitHub" }],
  ["qor://connections/-lead", { kind: "open", provider: null }],
  ["qor://connections/a/b?provider=gh%5F2", { kind: "open", provider: "gh_2" }],
  [
    `qor://connections/github?status=authorized&ticket=${TICKET}`,
    { kind: "authorized", provider: "github", ticket: TICKET },
  ],
  [`qor://connections?ticket=${TICKET}&status=authorized`, { kind: "authorized", provider: null, ticket: TICKET }],
  [
    "qor://connections/github?status=error&code=access_denied",
    { kind: "error", provider: "github", code: "access_denied" },
  ],
])("%s is accepted", (url, link) => {
  expect(parseConnectionsDeepLink(url)).toEqual(link);
});

describe("refused whole", () => {
  test.each([
    "",
    "qor://connect-app?app=x",
    "https://connections/github",
    "qor:connections",
    "qor://connectionsx",
    "qor://connections/a//b",
    "qor://connections/1/2/3/4/5",
    "qor://connections/a.b",
    "qor://connections/%2e%2e",
    `qor://connections/${"a".repeat(65)}`,
    "qor://connections/github#x",
    "qor://connections/git hub",
    "qor://connections/github\n",
    "qor://connections\\github",
    `qor://connections?provider=${"a".repeat(3000)}`,
  ])("%j", (url) => {
    expect(parseConnectionsDeepLink(url)).toBeNull();
  });

  // Here `provider=-lead` refuses the link, unlike the same text in the path. A piece without an
  // equals sign has an empty key, which is no allowed one.
  test.each([
    "provider=",
    "provider",
    "=x",
    "&provider=x",
    "provider=a&provider=b",
    "provider=-lead",
    "provider=a%2Fb",
    "provider=%zz",
    "foo=1",
    "status=ok",
    "status=authorized",
    "status=authorized&ticket=short",
    `status=authorized&ticket=${"a".repeat(257)}`,
    `status=authorized&ticket=${TICKET}%22%3E`,
    `status=authorized&ticket=${TICKET}&code=x`,
    `status=authorized&ticket=${TICKET}&provider=x`,
    `ticket=${TICKET}`,
    "status=error",
    "status=error&code=Bad-Code",
    `status=error&code=x&ticket=${TICKET}`,
    "code=x",
  ])("?%s", (query) => {
    expect(parseConnectionsDeepLink(`qor://connections?${query}`)).toBeNull();
  });
});

test("the return address leads back to the same provider, and only a slug gets one", () => {
  const returnTo = connectReturnTo("open-seo_2");
  expect(returnTo).toBe("qor://connections/open-seo_2");
  expect(parseConnectionsDeepLink(returnTo)).toEqual({ kind: "open", provider: "open-seo_2" });
  for (const slug of ["", "../x", "a/b", "a?b=c", "a".repeat(65), null]) expect(connectReturnTo(slug)).toBeNull();
});
