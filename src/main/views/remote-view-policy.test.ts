import { describe, expect, it, vi } from "vitest";
import { hardenRemoteView, isTrustedRemoteOrigin, normalizeRemoteBase, trustedOriginSet } from "./remote-view-policy";

describe("the address of a tool", () => {
  it.each([
    ["https://tool.example/a?b=1", "https://tool.example"],
    [" http://localhost:5678/workflow ", "http://localhost:5678"],
    ["http://[::1]:5678/", "http://[::1]:5678"],
    ["http://127.0.0.1:5678/", "http://127.0.0.1:5678"],
    ["  ", "https://fallback.example"],
  ])("takes %j as %s", (given, origin) => {
    expect(normalizeRemoteBase(given, "https://fallback.example/x")).toBe(origin);
  });

  it.each([
    ["", "invalid remote app URL"],
    ["https://me:secret@tool.example", "remote app URL must not contain credentials"],
    ["http://tool.example", "remote app URL must use HTTPS (loopback HTTP is allowed)"],
    ["file:///etc/passwd", "remote app URL must use HTTPS (loopback HTTP is allowed)"],
  ])("refuses %j", (given, message) => {
    expect(() => normalizeRemoteBase(given)).toThrow(message);
  });

  it("is trusted as a whole origin only", () => {
    const trusted = trustedOriginSet(
      ["https://tool.example", undefined],
      "https://other.example/x,  http://localhost:9 http://plain.example",
    );
    expect([...trusted]).toEqual(["https://tool.example", "https://other.example", "http://localhost:9"]);
    expect(isTrustedRemoteOrigin("https://tool.example/deep", trusted)).toBe(true);
    expect(isTrustedRemoteOrigin("https://tool.example.evil.example", trusted)).toBe(false);
    expect(isTrustedRemoteOrigin(null, trusted)).toBe(false);
  });
});

it("keeps a tool's page on its origin and hands only web addresses to the browser", () => {
  const openExternal = vi.fn();
  const policy = hardenRemoteView("https://tool.example", openExternal);
  const allows = (url: string) => policy.allowNavigation({ url, isMainFrame: true });
  expect(["about:blank", "https://tool.example/x"].every(allows)).toBe(true);
  expect(["http://tool.example/", "https://tool.example.evil.example/", "nonsense"].some(allows)).toBe(false);
  for (const url of ["HTTPS://docs.example/", "file:///etc/passwd"]) policy.onPopup(url);
  expect(openExternal.mock.calls).toEqual([["HTTPS://docs.example/"]]);
});
