/*
 * Parses the shell's HTML as plain text and checks the policy and the scripts written in it.
 */
import { PRODUCTION_ENGINE_URL } from "@shared/origins";
import { expect, it } from "vitest";
import shell from "../../static/index.html?raw";

it("lets the pages talk to the production engine, and runs only scripts that come with them", () => {
  const page = new DOMParser().parseFromString(shell, "text/html");
  const policy = page.querySelector("meta[http-equiv=Content-Security-Policy]")?.getAttribute("content") ?? "";
  // Gives a map by the name of each rule: "script-src 'self'" becomes the key script-src with the
  // list ["'self'"].
  const rules = new Map(policy.split("; ").map((rule) => [rule.split(" ")[0], rule.split(" ").slice(1)]));
  expect(rules.get("connect-src")).toContain(PRODUCTION_ENGINE_URL.replace("https:", "wss:"));
  expect(rules.get("script-src")).toEqual(["'self'", "'wasm-unsafe-eval'"]);
  expect([...page.scripts].filter((script) => !script.src)).toEqual([]);
});
