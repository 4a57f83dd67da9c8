/*
 * Tests the preferences dialog as a whole: which sections it lists, how the keys move between
 * them, and what survives a change of section. A fake engine answers for both the grants and the
 * workspace's setting, and `Preferences` supplies real tweak state, so a choice made in one pane
 * can be seen in another.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useNewLookTweaks } = await import("@core");
const { PreferencesModal } = await import(".");
afterAll(engine.stop);

const GRANT = {
  id: "g1",
  agent_id: "a1",
  agent_name: "almanac",
  server: "grower-directory",
  tools: ["update_card"],
  expires_at: "2030-01-01T00:00:00Z",
  max_uses: 5,
  uses: 1,
  consent_digest: `cg1:${"0".repeat(64)}`,
  consent_summary: "Almanac may use update_card.",
  status: "active",
};

const VIEW = {
  flag: "enforce",
  configured: true,
  config: {
    mode: "all",
    tiers: { read: "auto", write: "approve", destructive: "deny" },
    new_actions: "approve",
    revision: 3,
  },
  floor: { unverified_servers: [], write_auto_allowed: true },
};

/** An engine that keeps one grant and has the workspace's setting answer as given. */
function answerWith(setting: EngineAnswer, grants: EngineAnswer | null = null) {
  // Lives as long as this set of answers: a POST turns it to "revoked", and each later reading
  // reports that, as a real store would.
  let status = "active";
  engine.answer(({ method, path }) => {
    // Checked first, so that `grants` stands for the other requests only and the two services can
    // fail separately.
    if (path.includes("action-control")) return setting;
    if (grants) return grants;
    if (method === "POST") status = "revoked";
    const grant = { ...GRANT, status };
    return { json: method === "POST" ? { grant } : { enabled: true, grants: [grant] } };
  });
}

function Preferences({ isAdmin = true }) {
  const [tweaks, setTweak] = useNewLookTweaks();
  const nothing = () => undefined;
  const account = { onSetPassword: nothing, onClaudeCodeKeys: nothing, onLogout: nothing };
  return <PreferencesModal {...{ tweaks, setTweak, isAdmin, account }} onClose={nothing} />;
}

const tabs = () => screen.getAllByRole("tab").map(({ textContent }) => textContent);

// A refusal (403 or 404) hides a section, while a failure (500) keeps it, so that the user can
// open it and see that it failed.
it.each([
  ["both services", 200, 200, ["Action grants", "Agent actions"]],
  ["neither", 403, 404, []],
  ["both failing", 500, 500, ["Action grants", "Agent actions"]],
])("the sections after the personal ones follow the engine: %s", async (_, setting, grants, extra) => {
  answerWith({ status: setting, json: VIEW }, grants === 200 ? null : { status: grants });
  render(<Preferences />);
  // Without this wait, the case with no extra sections would pass at once, before either service
  // had been asked.
  await waitFor(() => expect(engine.requests).toHaveLength(2));
  // The first six tabs are the personal sections, so the slice leaves what the engine added.
  await waitFor(() => expect(tabs().slice(6)).toEqual(extra));
});

// The path list is compared whole, so an extra request to the workspace's setting would fail the
// test, not only a visible tab.
it("asks nothing about the workspace for others than administrators", async () => {
  answerWith({ json: VIEW });
  render(<Preferences isAdmin={false} />);
  await screen.findByRole("tab", { name: "Action grants" });
  expect(engine.requests.map(({ path }) => path)).toEqual(["/api/user/grants"]);
});

it("moves over all sections with the keys, round the ends", async () => {
  answerWith({ json: VIEW });
  const user = userEvent.setup();
  render(<Preferences />);
  await screen.findByRole("tab", { name: "Agent actions" });
  // The arrow keys work from the focused tab, so the dialog must open with the focus on the
  // selected one.
  expect(document.activeElement?.textContent).toBe("Appearance");
  // Each step starts where the last one ended. Up from the first section wraps to the last and
  // Down wraps back; Alt with an arrow moves nothing, so "Action grants" stays.
  for (const [key, section] of [
    ["{ArrowUp}", "Workspace › Agent actions"],
    ["{ArrowDown}", "Appearance"],
    ["{End}", "Workspace › Agent actions"],
    ["{ArrowLeft}", "Action grants"],
    ["{Alt>}{ArrowRight}{/Alt}", "Action grants"],
  ] as const) {
    await user.keyboard(key);
    expect(document.querySelector(".screen-head h3")?.textContent).toBe(section);
    // Focus and selection must move together, or the next key would start from another tab than
    // the one shown.
    expect(document.activeElement).toHaveProperty("ariaSelected", "true");
  }
});

it("a revoked grant is still revoked after a look at another section", async () => {
  answerWith({ json: VIEW });
  const user = userEvent.setup();
  render(<Preferences />);
  await user.click(await screen.findByRole("tab", { name: "Action grants" }));
  await user.click(screen.getByRole("button", { name: "Revoke the grant for update_card" }));
  await screen.findByText("Revoked");
  // Leaving the pane discards the grants read at the opening, which still said "active"; coming
  // back must show the engine's present state.
  await user.click(screen.getByRole("tab", { name: "Appearance" }));
  await user.click(screen.getByRole("tab", { name: "Action grants" }));
  expect(await screen.findByText("Revoked")).toBeTruthy();
  expect(screen.getByText("No active grants.")).toBeTruthy();
});

it("offers only safe accents once they are asked for", async () => {
  answerWith({ json: VIEW });
  const user = userEvent.setup();
  render(<Preferences />);
  await user.click(screen.getByRole("radio", { name: "rose" }));
  await user.click(screen.getByRole("tab", { name: "Accessibility" }));
  await user.click(screen.getByRole("switch", { name: "Colour-blind-safe accents" }));
  await user.click(screen.getByRole("tab", { name: "Appearance" }));
  expect(screen.getByText("Blue or amber (colour-blind-safe accents are on).")).toBeTruthy();
  const accents = screen.getByRole("radiogroup", { name: "Accent colour" }).children;
  // Rose is not among the safe accents, so amber is now the checked one: the group is never left
  // without a selection here.
  expect([...accents].map(({ ariaLabel, ariaChecked }) => [ariaLabel, ariaChecked])).toEqual([
    ["blue", "false"],
    ["amber", "true"],
  ]);
});
