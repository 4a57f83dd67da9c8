/*
 * Tests the drafts screen against real saved drafts in localStorage, through a small component
 * that joins useChannelDrafts to DraftsView as a caller would. The first test follows order,
 * filtering and where the focus lands after each deletion; the second checks that pictures go with
 * their draft.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { notifyDraftsChanged, saveDraft } from "../../../channels";
import { openComposerDraft } from "../../../channels/composer/composer-draft";
import { DraftsView, useChannelDrafts } from ".";

const KNOWN = new Set(["frost", "dm-1"]);

function Drafts({ onOpen, known = KNOWN }: { onOpen: () => void; known?: typeof KNOWN | null }) {
  const rows = useChannelDrafts(known);
  const labelFor = (slug: string) => (slug === "dm-1" ? { label: "Ines", dm: true } : { label: slug, dm: false });
  return <DraftsView rows={rows} labelFor={labelFor} onOpen={onOpen} />;
}

const places = () => screen.queryAllByRole("button", { name: /^Open/ }).map((button) => button.ariaLabel);

it("lists drafts of known channels, and goes on at the next one when one is deleted", async () => {
  saveDraft(localStorage, "dm-1", "newest", 3_000);
  // A thread's key names its channel in the middle, so knowing "frost" is enough to keep this
  // draft.
  saveDraft(localStorage, "thread:frost:m1", "second", 2_000);
  saveDraft(localStorage, "frost", "third", 1_000);
  saveDraft(localStorage, "unknown", "left out", 4_000);
  const onOpen = vi.fn();
  const user = userEvent.setup();
  // Nobody could say yet which channels there are.
  const { rerender } = render(<Drafts onOpen={onOpen} known={null} />);
  // With null for the known channels nothing is filtered, and the newest time, 4,000, comes first.
  expect(places()[0]).toBe("Open draft: #unknown");
  rerender(<Drafts onOpen={onOpen} />);
  expect(document.activeElement).toBe(screen.getByRole("heading", { name: "Drafts" }));
  expect(places()).toEqual(["Open draft: Ines", "Open draft: Thread in #frost", "Open draft: #frost"]);

  // The focus falls back to the body when the focused button goes, and moves on a frame later, so
  // this waits until it has left the body.
  const focused = () => vi.waitUntil(() => document.activeElement !== document.body && document.activeElement);
  await user.click(screen.getByRole("button", { name: "Delete draft: Thread in #frost" }));
  expect(await focused()).toBe(screen.getByRole("button", { name: "Open draft: #frost" }));
  // This was the last of two rows, at place 1. One row is left, so the focus goes back to place 0.
  await user.click(screen.getByRole("button", { name: "Delete draft: #frost" }));
  await vi.waitFor(() => expect(document.activeElement?.getAttribute("aria-label")).toBe("Open draft: Ines"));
  await user.click(screen.getByRole("button", { name: "Delete draft: Ines" }));
  // With no row left, the heading takes the focus.
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole("heading", { name: "Drafts" })));
  expect(screen.getByRole("status").textContent).toContain("No drafts");

  saveDraft(localStorage, "frost", "again");
  // Stands for a change made elsewhere; act lets the new render finish before the list is read.
  act(notifyDraftsChanged);
  expect(places()).toEqual(["Open draft: #frost"]);
});

it("deletes a draft with its pictures: they would go out with the next message", async () => {
  saveDraft(localStorage, "frost", "Look");
  const { content, changeImages } = openComposerDraft("frost");
  changeImages(() => [{ file: new File(["x"], "a.png"), preview: "data:,x", width: 1, height: 1 }]);
  render(<Drafts onOpen={() => {}} />);
  await userEvent.click(screen.getByRole("button", { name: "Delete draft: #frost" }));
  await vi.waitFor(() => expect(content.getState().images).toEqual([]));
});
