/*
 * Checks against running engines that a tool accepts an app token only if it was made for that
 * tool and its owner is still active. The first test hands the token straight to a tool as a
 * cookie; the second follows the wiki's redirects through the engine and back, as a browser would.
 */
import { expect, test } from "vitest";
import { openEngine, signIn } from "../test-client";

test("Skarvel takes no token that another tool was given, and none of somebody whose account has ended", async () => {
  const engine = await openEngine({ tools: { skarvel: 0 } });
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  // Makes the token once and returns a function that visits with it, so the same token can be
  // tried before and after the account is disabled.
  const visitWith = async (audience: string, scope: string) => {
    const { token } = (await bo.post("/api/auth/app-token", { audience, scopes: [scope] })).body;
    return () =>
      fetch(engine.tools.skarvel ?? "", { headers: { cookie: `qor_app_token=${token}` } }).then((page) => page.text());
  };
  const visit = await visitWith("dev.tamberlyn.skarvel", "claw.control");
  expect(await visit()).toContain("Signed in as Bo");
  expect(await (await visitWith("dev.tamberlyn.wiki", "wiki.read"))()).not.toContain("Bo");
  const { id } = (await bo.get("/api/auth/me")).body.user;
  await ada.put(`/api/admin/users/${id}`, { status: "disabled" });
  // The token is the one that worked above; only the account's status has changed.
  expect(await visit()).not.toContain("Bo");
});

test("the wiki learns who its visitor is from the engine, and only for a token that is meant for it", async () => {
  const engine = await openEngine({ tools: { wiki: 0 } });
  const bo = await signIn(engine, "Bo");
  const tokenFor = async (audience: string, scopes: string[]) =>
    (await bo.post("/api/auth/app-token", { audience, scopes })).body.token;
  /** As a browser would, which takes its cookies from address to address. */
  const visit = async (token: string) => {
    const cookies = new Map([["qor_app_token", token]]);
    let url = `${engine.tools.wiki}/drafts`;
    // Six requests at most, so that a redirect loop fails the test instead of hanging it.
    for (let steps = 0; steps < 6; steps++) {
      const cookie = [...cookies].map((pair) => pair.join("=")).join("; ");
      // Redirects are followed by hand because fetch keeps no cookies between addresses.
      const answer = await fetch(url, { headers: { cookie }, redirect: "manual" });
      const [name = "", value = ""] = answer.headers.get("set-cookie")?.split(";")[0]?.split("=") ?? [];
      if (name) cookies.set(name, value);
      const next = answer.headers.get("location");
      if (!next) return { text: await answer.text(), path: new URL(url).pathname };
      url = new URL(next, url).href;
    }
    throw new Error("It never ends");
  };
  // The path shows that the visitor ends on the page first asked for, not merely somewhere in the
  // wiki.
  expect(await visit(await tokenFor("dev.tamberlyn.wiki", ["wiki.read"]))).toEqual({
    text: expect.stringContaining("Good to see you, Bo"),
    path: "/drafts",
  });
  // A token for another tool, Bo's own session token and a text that is no token must all end at
  // the sign-in page.
  for (const token of [await tokenFor("dev.tamberlyn.skarvel", ["claw.control"]), bo.token ?? "", "none"])
    expect((await visit(token)).text).toContain("Sign in with Slack");

  // An origin that belongs to no tool gets a plain 400, not a redirect that carries an error.
  const elsewhere = encodeURIComponent("https://elsewhere.example/x");
  const sent = await fetch(`${engine.url}/api/auth/tools/authorize?redirect_uri=${elsewhere}`, { redirect: "manual" });
  expect(sent.status).toBe(400);
});
