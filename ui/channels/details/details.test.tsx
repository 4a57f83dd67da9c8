/*
 * Tests the details dialog against a fake engine, from the click down to the request. The engine's
 * address is set before the module under test is loaded, and each test scripts the answers it
 * needs through engine.answer. Covered are the tabs by role, the question over unsaved settings,
 * saving a topic and archiving, with refusals for the last two.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import type { DetailsTab } from ".";

const engine = await startFakeEngine();
// Has to come before the import below, which is dynamic for that reason: a static one would be
// evaluated ahead of this line. The type import from the same module is erased and loads nothing.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { archiveChannel, ChannelDetailsDialog, saveChannelTopic } = await import(".");
afterAll(engine.stop);

/**
 * Renders the dialog for a channel without members, so the right to edit rests on the role of the
 * user alone. Saving and archiving go through the real functions to the fake engine. The returned
 * spy tells whether the dialog has closed.
 */
function openDetails(options: { role?: string; isMember?: boolean; initialTab?: DetailsTab } = {}) {
  const nobody = new Set<string>();
  const onClose = vi.fn();
  render(
    <ChannelDetailsDialog
      channel={{ id: "ch_1", slug: "lab", name: "lab" }}
      topic="Frost"
      members={[]}
      onMembersChange={vi.fn()}
      currentUser={{ id: "me", name: "Jonas", role: options.role ?? "user" }}
      isMember={options.isMember ?? true}
      initialTab={options.initialTab ?? "about"}
      returnFocusTo={null}
      onClose={onClose}
      onSaveTopic={(text) => saveChannelTopic("lab", text)}
      onLeave={async () => undefined}
      onArchive={() => archiveChannel("lab")}
      onAskAgent={vi.fn()}
      onlineUserIds={nobody}
      workingAgentSlugs={nobody}
      waitingAgentSlugs={nobody}
    />,
  );
  return onClose;
}
const chosenTab = () => screen.getByRole("tab", { selected: true }).textContent;

it("opens the settings for those who may change them, and the facts for all others", async () => {
  openDetails({ role: "admin", initialTab: "settings" });
  expect(chosenTab()).toBe("Settings");
  await userEvent.keyboard("{Escape}");
  // Clears out the first dialog, so that the queries below find only the second.
  document.body.innerHTML = "";
  // onLeave is passed here too, so it is the missing membership that hides the leave button.
  openDetails({ initialTab: "settings", isMember: false });
  expect(chosenTab()).toBe("About");
  expect(screen.queryByRole("combobox", { name: "Notifications" })).toBeNull();
  expect(screen.queryByRole("button", { name: "Leave channel" })).toBeNull();
});

it("asks before it closes over instructions that nobody has saved", async () => {
  engine.answer(() => ({ json: { config: { content: "Be brief", version: 1 } } }));
  const onClose = openDetails({ role: "admin", initialTab: "settings" });
  // Typing goes to the end of the loaded text, which turns "Be brief" into "Be brief." and makes
  // it unsaved.
  await userEvent.type(await screen.findByRole("textbox", { name: "CLAUDE.md" }), ".");
  await userEvent.keyboard("{Escape}");
  await userEvent.click(await screen.findByRole("button", { name: "Cancel" }));
  expect(screen.getByRole("textbox", { name: "CLAUDE.md" })).toHaveProperty("value", "Be brief.");
  expect(onClose).not.toHaveBeenCalled();
  // The refusal must not stick: a second attempt to close asks again, and this time the user
  // agrees.
  await userEvent.click(screen.getByRole("button", { name: "Close" }));
  await userEvent.click(await screen.findByRole("button", { name: "Discard" }));
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  document.body.innerHTML = "";
});

it("keeps a refused topic in its form, and sends an empty one", async () => {
  openDetails({ role: "admin" });
  await userEvent.click(screen.getByRole("button", { name: "Edit topic" }));
  const field = screen.getByRole("textbox", { name: "Topic" });
  const save = screen.getByRole("button", { name: "Save" });
  // Nothing has changed yet, so there is nothing to save.
  expect(save).toHaveProperty("disabled", true);
  await userEvent.clear(field);
  await userEvent.type(field, " Ice ");

  engine.answer([{ status: 503 }]);
  await userEvent.click(save);
  expect(await screen.findByText("Could not save the topic (503)")).toBeTruthy();
  // The form trims only what it sends, so the field still holds the spaces as typed.
  expect(field).toHaveProperty("value", " Ice ");

  engine.answer([{ status: 200 }]);
  await userEvent.clear(field);
  await userEvent.click(save);
  await waitFor(() => expect(screen.queryByRole("textbox", { name: "Topic" })).toBeNull());
  // An emptied topic is sent as an empty string and not left out, which is how a topic gets
  // removed.
  expect(engine.requests.map(({ body }) => body)).toEqual(['{"description":""}']);
});

it("leaves the keyboard where the user has gone on while a topic was still being saved", async () => {
  openDetails({ role: "admin" });
  await userEvent.click(screen.getByRole("button", { name: "Edit topic" }));
  let answer: (response: Response) => void = () => undefined;
  // Holds the save open: the next fetch gets a promise that resolves only when the test calls
  // answer.
  const slow = vi.spyOn(globalThis, "fetch").mockReturnValueOnce(new Promise((done) => (answer = done)));
  // Enter submits the changed topic, and Escape leaves the dialog while the request is still
  // pending.
  await userEvent.keyboard(" and ice{Enter}{Escape}");
  // The pending request already has its promise, so the real fetch can return now.
  slow.mockRestore();
  const next = screen.getByRole("button", { name: "Copy channel ID" });
  next.focus();
  // The late success runs the form's closing step after the dialog was left; it must not pull the
  // focus back to the edit button.
  await act(async () => answer(new Response("{}")));
  expect(document.activeElement).toBe(next);
});

it("asks before it archives, and stays when the engine refuses", async () => {
  const onClose = openDetails({ role: "admin" });
  await userEvent.click(screen.getByRole("button", { name: "Archive channel" }));
  const ask = screen.getByRole("alertdialog", { name: "Archive #lab?" });
  expect(document.activeElement?.textContent).toBe("Cancel");
  // Takes the last button by its place, because "Archive channel" is also the name of the button
  // behind the dialog.
  const confirm = () => userEvent.click([...ask.querySelectorAll("button")].at(-1) ?? ask);

  engine.answer([{ status: 403, json: { error: "Only admins can archive." } }]);
  await confirm();
  // The engine's own words win here over the general "Could not archive the channel (403)".
  expect(await screen.findByText("Only admins can archive.")).toBeTruthy();
  expect(onClose).not.toHaveBeenCalled();

  engine.answer([{ status: 200 }]);
  await confirm();
  // The same dialog serves for the second try, and onClose follows only on the accepted one.
  await waitFor(() => expect(onClose).toHaveBeenCalled());
});
