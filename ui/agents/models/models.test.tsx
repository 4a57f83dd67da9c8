/*
 * Tests the model roles, the select field and the settings dialog against a fake engine. All tests
 * share that engine and the modules loaded here, so they run in order on common state. Those that
 * need certain answers set them first, then act as a user would and check the screen, the
 * callbacks or what reached the engine.
 */
import type { AgentConfig } from "@core";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Static imports run before any statement of a module, so this one is dynamic: the global must
 * hold the engine's address before the code under test is loaded.
 */
const { AgentSettingsDialog, fetchModelRoles, ModelSelectField, suggestedModelRole } = await import(".");
afterAll(engine.stop);
const user = userEvent.setup();

// The name parts must stand apart. "gemini" contains "mini", but a letter comes before it, so it
// gives the default; "o3" fits as a whole, while in "foo3" the "o" follows another letter.
it.each([
  ["gpt-4o-mini", "cheap-bulk"],
  ["gemini-2.5-pro", "default"],
  ["o3", "coding"],
  ["o1-preview", "coding"],
  ["foo3", "default"],
  ["claude-3-haiku", "cheap-bulk"],
])("suggests a role for %s", (model, role) => expect(suggestedModelRole(model)).toBe(`vantel-llm/${role}`));

it("offers the engine's roles in their order, and asks again after a failure", async () => {
  // Research is sent first but comes out last: cheap-bulk has place 2, and a role outside the
  // first three gets place 3.
  const roles = ["research", "cheap-bulk"].map((role) => ({ id: `vantel-llm/${role}`, bestFor: role }));
  // Three answers serve four calls. The failure and the list without any role both lead to the
  // built-in options and are not kept; the third answer is kept, so the fourth call sends no
  // request.
  engine.answer([{ status: 500 }, { json: { models: [{ id: "gpt-4o" }] } }, { json: { models: roles } }]);
  const labels = async () => (await fetchModelRoles()).map(({ label }) => label);
  expect(await labels()).toEqual(["Default", "Coding", "Cheap bulk"]);
  expect(await labels()).toEqual(["Default", "Coding", "Cheap bulk"]);
  expect([await labels(), await labels()]).toEqual([
    ["Cheap bulk", "Research"],
    ["Cheap bulk", "Research"],
  ]);
  expect(engine.requests).toHaveLength(3);
});

it("replaces a provider's model by a role, but never chooses one", async () => {
  const onChange = vi.fn();
  render(<ModelSelectField value="claude-3-5-sonnet" onChange={onChange} />);
  expect(screen.getByRole<HTMLOptionElement>("option", { name: "Legacy pin: claude-3-5-sonnet" }).disabled).toBe(true);
  expect(screen.getByText(/Suggested role: Default/)).toBeDefined();
  await user.selectOptions(screen.getByRole("combobox"), "Cheap bulk");
  // Comparing the whole list of calls also shows that rendering alone has chosen nothing.
  expect(onChange.mock.calls).toEqual([["vantel-llm/cheap-bulk"]]);
});

it("saves an agent with everything that the dialog does not show", async () => {
  // The engine stores the prompts as JSON text and the switch as 1. They must go back as a list
  // and as true.
  const record = {
    ...{ id: "agt_1", slug: "almanac", name: "Almanac", description: "Readings", provider: "other", model: "gpt-4o" },
    ...{ system_prompt: "You read.", max_tokens: 900, suggested_prompts: '["Tonight?"]', compaction_enabled: 1 },
  };
  engine.answer(({ method }) => (method === "GET" ? { json: { agent: record } } : {}));
  const config: AgentConfig = { id: "agt_1", slug: "almanac", name: "Almanac", description: "Readings" };
  const onSaved = vi.fn();
  render(<AgentSettingsDialog config={config} onClose={() => undefined} onSaved={onSaved} />);
  // The fields appear only once the record is loaded, so the first one has to be waited for.
  await user.clear(await screen.findByRole("textbox", { name: "Description" }));
  await user.selectOptions(screen.getByRole("combobox"), "Cheap bulk");
  await user.click(screen.getByRole("button", { name: "Save" }));
  await waitFor(() => expect(onSaved).toHaveBeenCalled());
  const sent = JSON.parse(engine.requests.find(({ method }) => method === "PUT")?.body ?? "{}");
  // The cleared description becomes undefined, which JSON leaves out, so the key is missing here.
  // The provider turns from "other" into "anthropic" because a role was chosen.
  expect(sent).toEqual({
    ...{ name: "Almanac", slug: "almanac", provider: "anthropic", model: "vantel-llm/cheap-bulk", max_tokens: 900 },
    ...{
      thinking_enabled: false,
      system_prompt: "You read.",
      suggested_prompts: ["Tonight?"],
      compaction_enabled: true,
    },
  });
  expect(onSaved.mock.calls[0]?.[0]).toMatchObject({ model: "vantel-llm/cheap-bulk", description: undefined });
});

it("opens on its first field, and a blank that is typed before that is there closes nothing", async () => {
  let answer = () => {};
  // The engine holds its answer back until this promise resolves, which keeps the dialog in its
  // loading state.
  const after = new Promise<void>((resolve) => (answer = resolve));
  engine.answer(() => ({ after, json: { agent: { id: "agt_3", slug: "porter", name: "Porter" } } }));
  const closed = vi.fn();
  const config: AgentConfig = { id: "agt_3", slug: "porter", name: "Porter" };
  render(<AgentSettingsDialog config={config} onClose={closed} onSaved={() => undefined} />);
  // While loading, the focus rests on the words "Loading…", so neither key presses a button that
  // would close the dialog.
  await user.keyboard(" {Enter}");
  expect(closed).not.toHaveBeenCalled();
  answer();
  expect(await screen.findByRole("textbox", { name: "Name" })).toBe(document.activeElement);
});

it("changes only what was edited, and says once where somebody else has changed the same", async () => {
  const opened = { id: "agt_2", slug: "dispatch", name: "Dispatch", description: "Sends", system_prompt: "Old rules." };
  let stored: Record<string, unknown> = { ...opened, status: "active", max_tokens: 900 };
  // Acts as a small store: a PUT is merged into the record, and each answer gives the record as it
  // then stands.
  engine.answer(({ method, body }) => {
    if (method === "PUT") stored = { ...stored, ...JSON.parse(body) };
    return { json: { agent: stored } };
  });
  const config: AgentConfig = { id: "agt_2", slug: "dispatch", name: "Dispatch" };
  const closed = vi.fn();
  const open = () => render(<AgentSettingsDialog config={config} onClose={closed} onSaved={() => undefined} />);
  const field = (name: string) => screen.findByRole<HTMLInputElement>("textbox", { name });
  const save = () => user.click(screen.getByRole("button", { name: "Save" }));

  const first = open();
  await user.type(await field("Description"), " parcels");
  // The program ends, and the text is there again.
  first.unmount();
  open();
  expect((await field("Description")).value).toBe("Sends parcels");

  // Somebody else saves while the dialog is open. Only the description was edited on both sides;
  // the other three fields were not touched here and must survive.
  stored = { ...stored, description: "Sends letters", system_prompt: "New rules.", status: "archived", max_tokens: 50 };
  await save();
  const note = "Somebody has changed this meanwhile: Description. Saving again replaces what they wrote.";
  await screen.findByText(note);
  // The clash is found after the record is read again and before the PUT, so nothing was written.
  expect(stored["description"]).toBe("Sends letters");

  // Now "Sends letters" counts as known, so it is no longer a change by somebody else, and the
  // save goes through.
  await save();
  await waitFor(() => expect(closed).toHaveBeenCalledOnce());
  const theirs = { system_prompt: "New rules.", status: "archived", max_tokens: 50 };
  // The typed description wins, and the rest comes from the record as it was read just before the
  // save, not from the one that the dialog opened with.
  expect(stored).toMatchObject({ description: "Sends parcels", ...theirs });
});
