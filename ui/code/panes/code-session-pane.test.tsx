/*
 * Runs the session pane against a fake session host, with the folder given as a plain handle. The
 * tests type and click as a user would, send host events through `session`, and check the texts,
 * the focus and the calls that reach the host. They cover permission requests, the trust question,
 * a missing Claude Code, a failed start and a changed folder.
 */
import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import type { CodeRootHandle, CodeRootState } from "../folder/use-code-root";
import { addCodeSession, findCodeSession } from "../session/session-list";
import { fakeSessionHost } from "../testing/fake-session";
import { CodeSessionPane } from "./code-session-pane";

const FOLDER = { kind: "ready", rootId: "root", label: "offsets", isolated: false, trusted: false } as const;

/**
 * Only `setFlag` can be replaced, as the tests here need no other action to do anything.
 */
const handleOf = (state: CodeRootState, setFlag = vi.fn(async (): Promise<string | null> => null)): CodeRootHandle => ({
  state,
  setFlag,
  reload: async () => undefined,
  pick: async () => false,
  openExternal: async () => null,
});

let session = fakeSessionHost();
// A new host for each test, so that call counts start at zero.
beforeEach(() => {
  session = fakeSessionHost();
  installFakeHost({ agentHostReadiness: async () => ({ state: "ready" }) });
});

/**
 * The entry is made for root id "root" whatever handle is passed, so a test can let the bound
 * folder differ from it.
 */
async function openSession(root = handleOf(FOLDER)) {
  const entry = addCodeSession("prj", "root", session.host);
  const view = render(<CodeSessionPane projectId="prj" entry={entry} root={root} />);
  return { entry, ...view, user: userEvent.setup() };
}

it("shows a command exactly, and runs it only after a yes", async () => {
  const { user, entry } = await openSession();
  await user.type(screen.getByRole("textbox"), "Run the tests{Enter}");
  expect(findCodeSession(entry.key)?.title).toBe("Run the tests");
  // The command holds a right-to-left override and a zero-width space. Shown raw, one would
  // reorder the text and the other would be invisible, so the card has to spell both out as
  // escapes.
  act(() => session.ask("r1", "npm test \u202Egp.nhoj\u200B"));
  const card = await screen.findByRole("group", { name: "Run a command: Pending" });
  expect(document.activeElement).toBe(card);
  expect(within(card).getByText("npm test \\u202egp.nhoj\\u200b")).toBeTruthy();
  // Matches 4:50 to 4:59, which leaves room for the seconds the test itself takes.
  expect(within(card).getByText(/^Expires in 4:5\d\. No answer means Deny\.$/)).toBeTruthy();
  expect(session.host.codeSessionAnswer).not.toHaveBeenCalled();

  // A double click must still send a single answer.
  await user.dblClick(within(card).getByRole("button", { name: "Allow" }));
  expect(session.host.codeSessionAnswer).toHaveBeenCalledExactlyOnceWith("one", "r1", "allow");
  // The host has the last word: Allow was sent, yet the outcome shown is its denial.
  act(() => session.tell("permission-resolved", { requestId: "r1", outcome: "auto-denied" }));
  expect(screen.getByText("Denied by the host: the target changed after the request was shown.")).toBeTruthy();
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Message to Claude Code" }));
});

it("does not take the keyboard from somebody who writes", async () => {
  const { user } = await openSession();
  await user.type(screen.getByRole("textbox"), "Go{Enter}");
  await user.type(screen.getByRole("textbox"), "and then");
  // The request arrives while the box has the focus and holds "and then"; the keys that follow
  // must still land there.
  act(() => session.ask("r1"));
  await user.keyboard(" stop");
  expect(screen.getByRole("textbox")).toHaveProperty("value", "and then stop");
});

it("asks once whether a folder's own settings may be loaded, and again when the user declines", async () => {
  // A text from `setFlag` means failure, so the card has to stay open beside the note.
  const setFlag = vi.fn(async (): Promise<string | null> => "Not changed: the confirmation was declined.");
  const { user, unmount } = await openSession(handleOf(FOLDER, setFlag));
  await user.click(screen.getByRole("button", { name: "Trust this repo…" }));
  expect(await screen.findByText("Not changed: the confirmation was declined.")).toBeTruthy();
  expect(screen.getByRole("group", { name: "Repo setup" })).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Not now, use my settings" }));
  unmount();
  // The folder is still untrusted in this new handle, so only the stored answer can keep the card
  // away.
  await openSession();
  expect(screen.queryByRole("group", { name: "Repo setup" })).toBeNull();
});

it("starts nothing without Claude Code, and lets a session go on that runs", async () => {
  // The fake reads this variable at each call, so the test can change the readiness midway.
  let state: "not-installed" | "ready" = "not-installed";
  installFakeHost({ agentHostReadiness: async () => ({ state }) });
  const { user, rerender, entry } = await openSession();
  await waitFor(() => expect(screen.getByRole("textbox")).toHaveProperty("disabled", true));
  state = "ready";
  await user.click(screen.getByRole("button", { name: "Check again" }));
  await user.type(screen.getByRole("textbox"), "Go{Enter}");

  state = "not-installed";
  // The new key mounts the pane afresh on the same entry. No folder is bound now, but the session
  // is live and so stays on screen.
  rerender(<CodeSessionPane key="later" projectId="prj" entry={entry} root={handleOf({ kind: "none" })} />);
  // Shift+Enter adds a line and Enter sends, so this makes one prompt of two lines.
  await user.type(screen.getByRole("textbox"), "More{Shift>}{Enter}{/Shift}words{Enter}");
  expect(session.host.codeSessionPrompt).toHaveBeenCalledExactlyOnceWith("one", "More\nwords");
  act(() => session.tell("session-end", { reason: "error", code: "claude-needs-login" }));
  expect(screen.getByText(/^Claude Code is not signed in\./)).toBeTruthy();
  expect(screen.queryByRole("textbox")).toBeNull();
});

it("gives back the words of a session that did not start", async () => {
  // Refuses only the first start; the second Enter below meets the fake's usual answer.
  session.host.codeSessionStart.mockResolvedValueOnce({ ok: false, code: "claude-needs-login" });
  const { user } = await openSession();
  await user.type(screen.getByRole("textbox"), "Run the tests{Enter}");
  expect(await screen.findByText(/^Claude Code is not signed in\./)).toBeTruthy();
  await waitFor(() => expect(screen.getByRole("textbox")).toHaveProperty("value", "Run the tests"));
  // No click comes before this key, so it works only if the box has got the focus back.
  await user.keyboard("{Enter}");
  expect(await screen.findByRole("textbox", { name: "Message to Claude Code" })).toHaveProperty("value", "");
});

it("starts in no other folder than the one it was made for", async () => {
  await openSession(handleOf({ ...FOLDER, rootId: "other", label: "gateway" }));
  expect(screen.getByText("The project folder changed. Start a new Claude Code session for gateway.")).toBeTruthy();
  expect(screen.queryByRole("textbox")).toBeNull();
});
