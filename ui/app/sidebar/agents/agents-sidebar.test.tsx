/*
 * Drives the whole agents sidebar as a user would, against a fake engine that answers its
 * requests. The engine must run and its address must be set before the application's modules load,
 * so these are imported dynamically further down. The tests share `conversations`, `projects` and
 * `refusal`, which `answer` reads at each request; a test changes them midway to change what the
 * engine says next, and `beforeEach` puts them back. Results are checked by the rows on screen, by
 * the requests that `changes` lists and by the mocks in `calls`.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type EngineAnswer, type EngineRequest, startFakeEngine } from "../../../core/session/testing/fake-engine";
import type { AgentsSidebarProps } from "./agents-sidebar";

const engine = await startFakeEngine();
// Has to come before the imports below. Static imports would be evaluated ahead of this line and
// find no address.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { useKeptFocus } = await import("@core");
const { AgentsSidebar, sectionHead } = await import("..");
const { notifyAgentReplyFinished } = await import("../../../agents");
afterAll(engine.stop);

const ALMANAC = { id: "agt_1", slug: "almanac", name: "Almanac" };
const LOCKED = { id: "agt_2", slug: "payroll", name: "Payroll", locked: true };

let conversations: { id: string; title: string; status?: string; unread?: boolean }[];
let projects: { id: string; name: string }[];
/** Changes get this answer. */
let refusal: EngineAnswer | null;

// Puts back all that a test may have altered. Only "Frost nights" starts as unread, so its row is
// labelled "Frost nights, unread".
beforeEach(() => {
  conversations = [
    { id: "a", title: "Offsets", unread: false },
    { id: "b", title: "Frost nights", unread: true },
    { id: "c", title: "Power", unread: false },
  ];
  projects = [{ id: "prj_1", name: "Tables" }];
  refusal = null;
  for (const call of Object.values(calls)) call.mockClear();
  engine.answer(answer);
});

/**
 * A change gets the refusal if one is set, and otherwise a project called "New", whatever name was
 * sent. That is why creating "Frost" yields a row "New". Changes are not applied to the lists: a
 * test that needs other data on the next load sets it itself.
 */
function answer({ method, path }: EngineRequest): EngineAnswer {
  if (method !== "GET") return refusal ?? { json: { id: "prj_new", name: "New" } };
  return { json: path.startsWith("/api/projects") ? { projects } : { conversations } };
}

/**
 * Writes a change as one line, such as `PUT conversations/c/read {"unread":false}`. Reads are left
 * out, so loading a list does not disturb the comparison.
 */
const changes = () =>
  engine.requests
    .filter(({ method }) => method !== "GET")
    .map(({ method, path, body }) => `${method} ${path.replace("/api/", "")} ${body}`.trim());

const calls = {
  onSelectAgent: vi.fn(),
  onNewConversation: vi.fn(),
  onConversationDeleted: vi.fn(),
};

/**
 * Holds the open project and conversation as the real parent would; without this state a press on
 * a row would have no effect. `props` are spread last, so a test can fix a value, such as the open
 * conversation. The wrapper with `useKeptFocus` is what the last test relies on.
 */
function Sidebar(props: Partial<AgentsSidebarProps>) {
  const [projectId, setProjectId] = useState<string | null>(null);
  const [conversationId, setConversationId] = useState<string | null>(null);
  return (
    <div ref={useKeptFocus<HTMLDivElement>(sectionHead)}>
      <AgentsSidebar
        agents={[ALMANAC, LOCKED]}
        activeAgent={ALMANAC}
        dmActive
        activeProjectId={projectId}
        activeConversationId={conversationId}
        hideAgentWorkspaces={false}
        sidebarPrefs={{ filter: "all", sort: "default" }}
        onProjectChange={setProjectId}
        onConversationSelect={setConversationId}
        {...calls}
        {...props}
      />
    </div>
  );
}

async function open(props: Partial<AgentsSidebarProps> = {}) {
  const user = userEvent.setup();
  render(<Sidebar {...props} />);
  // Waits for the first load. Any test that sets its own conversations before opening must
  // therefore include a read one titled "Power".
  await row("Power");
  return user;
}

/**
 * A string has to match the whole label, so "Power" does not find "Power, unread". The search
 * waits for the row to appear and fails if two match.
 */
const row = (name: string | RegExp) => screen.findByRole("button", { name });
/**
 * The labels in the order on screen, with the ", unread" ending where a row has it.
 */
const titles = () => [...document.querySelectorAll("[data-convo-id]")].map((element) => element.ariaLabel);

/**
 * Opens the row's context menu with the right button and presses an entry in it.
 */
async function choose(user: ReturnType<typeof userEvent.setup>, name: string | RegExp, entry: string) {
  await user.pointer({ keys: "[MouseRight]", target: await row(name) });
  await user.click(screen.getByRole("menuitem", { name: entry }));
}

it("asks for a restricted agent, and says so only when the question has arrived", async () => {
  const user = await open();
  refusal = { status: 500 };
  await user.click(await row("Payroll, Request access"));
  expect((await screen.findByRole("alert")).textContent).toContain("Could not request access.");
  // The label has not moved on to "Requested ✓", so the user can press again.
  expect(await row("Payroll, Request access")).toBeTruthy();
  refusal = null;
  await user.click(await row("Payroll, Request access"));
  expect(await row("Payroll, Requested ✓")).toBeTruthy();
  // Neither press on the locked agent, refused or granted, may open it.
  expect(calls.onSelectAgent).not.toHaveBeenCalled();
});

it.each([
  ["Pin", "Could not pin the conversation."],
  ["Archive", "Could not archive the conversation."],
  ["Delete", "Could not delete the conversation."],
])("leaves a conversation as it was when %s is refused", async (entry, text) => {
  const user = await open();
  const before = titles();
  refusal = { status: 403 };
  await choose(user, "Power", entry);
  // Only deleting asks for confirmation, so it takes a second press before a request goes out.
  if (entry === "Delete") await user.click(screen.getByRole("button", { name: "Delete" }));
  expect((await screen.findByRole("alert")).textContent).toContain(text);
  expect(titles()).toEqual(before);
  expect(calls.onConversationDeleted).not.toHaveBeenCalled();
});

it("goes on beside a conversation that is archived, and begins anew when the open one is deleted", async () => {
  const user = await open();
  await user.click(await row("Power"));
  await choose(user, "Offsets", "Archive");
  // Archiving "Offsets", which had id "a", moves the focus to the row after it, "b". The open
  // conversation is "c", so no new one is begun.
  await waitFor(() => expect(document.activeElement?.getAttribute("data-convo-id")).toBe("b"));
  expect(calls.onNewConversation).not.toHaveBeenCalled();

  await choose(user, "Power", "Delete");
  // The focus starts on the harmless choice, so a stray Enter does not delete.
  expect(document.activeElement?.textContent).toBe("Cancel");
  await user.click(screen.getByRole("button", { name: "Delete" }));
  // Of three rows, "Offsets" was archived and "Power" deleted, which leaves one.
  await waitFor(() => expect(titles()).toEqual(["Frost nights, unread"]));
  expect(calls.onNewConversation).toHaveBeenCalledOnce();
  expect(calls.onConversationDeleted).toHaveBeenCalledExactlyOnceWith("c");
});

it("saves a new title when the field is left, and takes it back when it is refused", async () => {
  const user = await open();
  const rename = async (text: string) => {
    // The title changes during the test, so the pattern finds the row under its old or its new
    // name.
    await choose(user, /^(Power|Sun)/, "Rename");
    await user.keyboard(text);
  };
  // Escape drops the text. The next entry, "  Power ", equals the present title once trimmed.
  // Neither may send a request.
  await rename("Lost{Escape}");
  await rename("  Power {Enter}");
  expect(changes()).toEqual([]);
  // The two spaces inside become one, both on screen and in what is sent.
  await rename("Sun  and wind{Enter}");
  expect(titles()).toContain("Sun and wind");
  await waitFor(() => expect(changes()).toEqual(['PUT conversations/c/title {"title":"Sun and wind"}']));
  refusal = { status: 500 };
  await rename("Refused{Enter}");
  await screen.findByRole("alert");
  // A refusal brings back the last title that was saved, not the "Power" that the test began with.
  expect(titles()).toContain("Sun and wind");
});

it("reads what is opened, and leaves unread what the user wants to come back to", async () => {
  const user = await open();
  await user.click(await row("Power"));
  // The conversation is open at this point, and the mark has to hold in spite of that.
  await choose(user, "Power", "Mark as unread");
  await row("Power, unread");
  // The list is loaded again, and the conversation is still the open one.
  await user.type(screen.getByRole("searchbox"), "x");
  // The list loaded for the search holds "Power" alone, still unread. The row must show that,
  // since being open is not enough to count as read; only the press that follows is.
  conversations = [{ id: "c", title: "Power", unread: true }];
  await waitFor(() => expect(titles()).toEqual(["Power, unread"]));
  await user.click(await row("Power, unread"));
  await row("Power");
  // Looks at the last change only, because marking as unread has sent one before it.
  expect(changes().at(-1)).toBe('PUT conversations/c/read {"unread":false}');
});

it("shows a reply that came while the user was elsewhere until they are back", async () => {
  await open();
  // Makes the page believe that the user is in another window when the reply comes.
  const focus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  act(() => notifyAgentReplyFinished("a"));
  await row("Offsets, unread");
  // The real answer is put back before the event is sent, so code that reacts to it and asks for
  // the focus does not still hear "no".
  focus.mockRestore();
  act(() => void window.dispatchEvent(new Event("focus")));
  expect(await row("Offsets")).toBeTruthy();
  // One request in all: the unread mark was shown without being sent, and only the reading is
  // reported.
  await waitFor(() => expect(changes()).toEqual(['PUT conversations/a/read {"unread":false}']));
});

it("lists a conversation that has begun, also when only the engine knows its id", async () => {
  await open();
  // With a null id there is no row to mark, so "Masts" can appear only if the list is loaded
  // again.
  conversations = [{ id: "new", title: "Masts", unread: false }];
  act(() => notifyAgentReplyFinished(null));
  await row("Masts");
  expect(changes()).toEqual([]);
});

it("offers no read marks where the engine keeps none", async () => {
  // No `unread` field at all, as opposed to false, stands for an engine that keeps no marks.
  conversations = [{ id: "c", title: "Power" }];
  const user = await open();
  await user.click(await row("Power"));
  await user.pointer({ keys: "[MouseRight]", target: await row("Power") });
  expect(screen.queryByRole("menuitem", { name: /Mark as/ })).toBeNull();
  expect(changes()).toEqual([]);
});

it("makes one project of two presses, and keeps its name until there is one", async () => {
  await open();
  // Without a delay between keys, the second Enter comes right behind the first, while the request
  // may still be under way.
  const user = userEvent.setup({ delay: null });
  const alert = () => screen.queryByRole("alert")?.textContent;
  refusal = { status: 500 };
  await user.click(await row("New project"));
  await user.keyboard("Frost{Enter}{Enter}");
  await waitFor(() => expect(alert()).toContain("Could not create the project."));
  // Two presses, one request.
  expect(changes()).toEqual(['POST projects {"name":"Frost","agentId":"agt_1"}']);
  refusal = null;
  // Enter alone is enough to try again, which shows that the field, its text and its focus
  // outlived the failure.
  await user.keyboard("{Enter}");
  expect((await row("New")).ariaExpanded).toBe("true");
  expect(screen.queryByRole("textbox", { name: "Project name" })).toBeNull();
});

it("keeps a project open that could not be deleted", async () => {
  const user = await open();
  await user.click(await row("Tables"));
  // Needs the row's own button and then the confirmation; it is used for the refused and the
  // granted attempt.
  const remove = async () => {
    await user.click(await row("Delete project Tables"));
    await user.click(screen.getByRole("button", { name: "Delete" }));
  };
  refusal = { status: 403 };
  await remove();
  expect((await screen.findByRole("alert")).textContent).toContain("Could not delete the project.");
  expect((await row("Tables")).ariaExpanded).toBe("true");
  refusal = null;
  await remove();
  await waitFor(() => expect(screen.queryByRole("button", { name: "Tables" })).toBeNull());
  // With the open project gone, the view falls back to all conversations.
  expect((await row("All conversations")).ariaPressed).toBe("true");
});

it("starts a conversation in another project once that one is open", async () => {
  const user = await open();
  // The pointer rests on the row before its button is looked for.
  await user.hover(await row("Tables"));
  await user.click(await row("New in Tables"));
  await user.click(screen.getByRole("menuitem", { name: "New conversation" }));
  expect(calls.onNewConversation).toHaveBeenCalledOnce();
  // The project was closed before, so starting a conversation in it has also opened it.
  expect((await row("Tables")).ariaExpanded).toBe("true");
});

it("begins a project's list with eight conversations and the open one", async () => {
  // Twelve conversations with "Power" last, outside the first eight. As the open one it is added
  // to them, so 8 + 1 = 9 show and the button offers 12 - 9 = 3 more.
  conversations = Array.from({ length: 12 }, (_, at) => ({ id: `c${at}`, title: at === 11 ? "Power" : `No ${at}` }));
  const user = await open({ activeConversationId: "c11" });
  await user.click(await row("Tables"));
  await user.click(await row("Show 3 more"));
  expect(titles()).toHaveLength(12);
});

it("keeps the keyboard in a section when what had the focus goes", async () => {
  const user = await open();
  const head = await row("Projects");
  await user.click(await row("New project"));
  await user.keyboard("{Escape}");
  // Escape removes the field that had the focus, and the section's head takes it over instead of
  // the page's body.
  await waitFor(() => expect(document.activeElement).toBe(head));

  await user.click(await row("New project"));
  await user.keyboard("New{Enter}");
  // Waits until the project exists, because only then does the field go and the focus have to
  // move.
  await row("New");
  await waitFor(() => expect(document.activeElement).toBe(head));
});
