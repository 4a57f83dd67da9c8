/*
 * Drives the whole task inspector against a fake engine and a fake host, the way a user would: by
 * roles, labels and keys. What the service knows lives in one shared record, held, which each test
 * starts afresh; a test changes it directly to play somebody else, and pushes a channel event when
 * the screen is to hear of it. Calling serve again swaps the rules for refusing in the middle of a
 * test. Unmounting with cleanup and opening again shows which drafts outlive the pane.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const host = installFakeHost({});
/**
 * These modules are imported dynamically because static imports run before any statement here.
 * This way the engine's address and the host are in place by the time the modules load.
 */
const { clearUserAuth, localStore, setUserData } = await import("@core");
const { parseCrewlineTask } = await import("../../crewline");
const { getViewContextIds } = await import("../../agents/view-context");
const { TaskInspector } = await import(".");
afterAll(engine.stop);
vi.stubGlobal(
  "ResizeObserver",
  class {
    observe() {}
    disconnect() {}
  },
);

const TASK = { id: "task_0001", taskKey: "TASK-1", title: "Load the table", status: "todo" };
/**
 * The id also serves as the creation time, so c1 and c2 carry values that sort in that order as
 * text. Fields in more win over the defaults.
 */
const comment = (id: string, more: object = {}) => ({
  ...{ id, authorName: "Ines", authorType: "human", authorId: "usr_ines", content: `Words of ${id}`, createdAt: id },
  ...more,
});
let held: Record<string, unknown>;

/** A small service that holds what is sent to it. */
function serve(refuse: (method: string, path: string) => number | "drop" | undefined = () => undefined) {
  engine.answer(({ method, path, body }) => {
    const refused = refuse(method, path);
    if (refused === "drop") return refused;
    if (refused) return { status: refused, json: { error: { message: "No." } } };
    if (method === "POST" && path.includes("/comments/")) {
      const made = comment(`c${Date.now()}`, { ...JSON.parse(body), authorId: "usr_me" });
      held["comments"] = [...(held["comments"] as object[]), made];
      return { json: { data: made } };
    }
    if (method === "PUT") held["task"] = { ...(held["task"] as object), ...JSON.parse(body) };
    const key = Object.keys(held).find((name) => path.includes(`/${name}`)) ?? "task";
    return { json: { data: held[key] } };
  });
}

// Drafts are kept in storage and per user, so both storages are emptied and the user is set anew;
// otherwise a half-written text of one test would show up in the next. The last call also takes
// back any refusal.
beforeEach(() => {
  clearUserAuth();
  sessionStorage.clear();
  localStorage.clear();
  setUserData({ id: "usr_me", name: "Jonas", email: "jonas@weather.example", role: "user" });
  held = { comments: [comment("c1")], agents: [], plans: [], questions: [], todos: [], checkpoints: [], task: TASK };
  serve();
});

const open = (props = {}) => {
  const onClose = vi.fn();
  render(<TaskInspector task={parseCrewlineTask(TASK)} onClose={onClose} {...props} />);
  return onClose;
};
const box = () => screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Add a comment" });
const type = (text: string) => fireEvent.change(box(), { target: { value: text } });
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole("button", { name }));
/**
 * Requests to watchers are left out, so that the counts and positions below concern only what the
 * user has sent.
 */
const posted = () =>
  engine.requests
    .filter(({ method, path }) => method === "POST" && !path.endsWith("/watchers"))
    .map(({ body }) => JSON.parse(body));

it("keeps what is typed while a comment is on its way, and a draft for the next time", async () => {
  open();
  await screen.findByText("Words of c1");
  type("First");
  fireEvent.click(screen.getByRole("button", { name: "Send comment" }));
  // Nothing is awaited between the click and this change, so the first comment is still on its way
  // when the box changes. Its arrival must empty neither the box nor the stored draft.
  type("Second");
  expect(await screen.findByText("First")).toBeTruthy();
  expect(box().value).toBe("Second");
  // Where each user finds only their own.
  expect(localStore.get("qor:cwl-comment-draft:task_0001")).toBe("Second");
});

it("is what the next question to an agent is about, also once the pane no longer covers the chat", async () => {
  const { unmount } = render(<TaskInspector task={parseCrewlineTask(TASK)} onClose={vi.fn()} />);
  await screen.findByText("Words of c1");
  expect(getViewContextIds()).toEqual({ taskId: "task_0001" });
  unmount();
  // The context outlives the pane on purpose of this rule: a question asked after it has closed
  // still concerns the same task. Only signing out clears it.
  expect(getViewContextIds()).toEqual({ taskId: "task_0001" });
  clearUserAuth();
  expect(getViewContextIds()).toBeNull();
});

it("sends a failed reply once more to whom it was meant for", async () => {
  held["comments"] = [comment("c1"), comment("c2")];
  serve((method, path) => (method === "POST" && path.includes("/comments/") ? 500 : undefined));
  open();
  const [first, second] = await screen.findAllByRole("button", { name: "Reply" });
  fireEvent.click(first as HTMLElement);
  type("Yes");
  fireEvent.keyDown(box(), { key: "Enter", ctrlKey: true });
  await screen.findByText("Comment failed to send — nothing was posted.");
  // The target of the reply moves to c2 before the retry. The failed comment must remember c1 by
  // itself, while the reply now being written stays open. Both comments are by Ines, so only
  // parentId tells the two apart.
  fireEvent.click(second as HTMLElement);
  serve();
  await press("Retry");
  await waitFor(() => expect(posted().at(-1)).toMatchObject({ content: "Yes", parentId: "c1" }));
  expect(screen.getByText("Replying to Ines")).toBeTruthy();
});

it("does not say that nothing was posted when nobody knows", async () => {
  serve((method, path) => {
    if (method !== "POST" || !path.includes("/comments/")) return undefined;
    // The service keeps the comment but never answers, so the client cannot tell whether it was
    // posted. The wording must therefore differ from that after a plain 500, and a new read then
    // brings the comment in.
    held["comments"] = [comment("c1"), comment("c9", { content: "Arrived after all" })];
    return "drop";
  });
  open();
  await screen.findByText("Words of c1");
  type("Arrived after all");
  fireEvent.click(screen.getByRole("button", { name: "Send comment" }));
  expect(await screen.findByText("The comment may not have been posted.")).toBeTruthy();
  // Asking for a paragraph keeps the same words in a text area from passing for the posted
  // comment.
  expect(await screen.findByText("Arrived after all", { selector: "p" })).toBeTruthy();
});

it("shows at once what somebody else has changed", async () => {
  open();
  await screen.findByText("Words of c1");
  held["task"] = { ...TASK, status: "done", assignedAgentId: "a1", assignedAgent: { name: "Solder" } };
  held["comments"] = [comment("c1"), comment("c2")];
  // The event names only the task and carries none of its new values, so all that appears below
  // must come from reading the task and its comments again.
  const event = { slug: "x", type: "work_object.invalidate", entity_type: "task", id: TASK.id };
  act(() => host.push("onChannelEvent", event));
  expect(await screen.findByText("Words of c2")).toBeTruthy();
  expect(await screen.findByText("Done")).toBeTruthy();
  expect(screen.getByRole("button", { name: "Solder" })).toBeTruthy();
});

it("draws of many long comments only so much at once", async () => {
  const typed = `@[agent:a1|Solder] ${"אa".repeat(2000)}`;
  // The first entry is one list of 5000 items, the second a text of more than 8000 characters and
  // the third about half of that. The 200 short lists hold 45 items each, 9000 together.
  const contents = [
    "- long\n".repeat(5000),
    `${typed}${typed}`,
    typed,
    ...Array<string>(200).fill("- short\n".repeat(45)),
  ];
  held["comments"] = contents.map((content, at) => comment(`c${at}`, { content }));
  open();
  expect(await screen.findAllByRole("button", { name: "Show more" })).toHaveLength(2);
  // The short lists alone would exceed this limit, so it holds only if some of the comments are
  // not drawn yet and the long list is cut.
  expect(screen.getAllByRole("listitem").length).toBeLessThan(5000);
  // Laid out at once, a few of these would hold up the window.
  for (const text of screen.getAllByText(/^[אa]+$/)) expect(text.className).toBe("written-part");
});

it("lets nobody edit the beginning of a description before all of it is here", async () => {
  held["task"] = { ...TASK, description: "Beginning and end" };
  const onEdit = vi.fn();
  open({ task: parseCrewlineTask({ ...TASK, description: "Beginning", isDescriptionCut: true }), onEdit });
  const edit = screen.getByRole<HTMLButtonElement>("button", { name: "Edit" });
  // This is checked before any answer can have arrived. Editing now would start from "Beginning"
  // alone, and saving that would lose the rest.
  expect([edit.disabled, screen.queryByRole("button", { name: "Edit description" })]).toEqual([true, null]);
  // The button appears only once the whole task has been read, so waiting for it is also waiting
  // for the full description.
  await press("Edit description");
  expect(screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Description" }).value).toBe("Beginning and end");
  fireEvent.click(edit);
  expect(onEdit.mock.lastCall?.[0].description).toBe("Beginning and end");
});

it("has a half-written description again, also where the task comes with only its beginning", async () => {
  held["task"] = { ...TASK, description: "Beginning and end" };
  const cut = parseCrewlineTask({ ...TASK, description: "Beginning", isDescriptionCut: true });
  open({ task: cut });
  await press("Edit description");
  const field = () => screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Description" });
  fireEvent.change(await field(), { target: { value: "Beginning, middle and end" } });
  // The pane goes away with the editor still open. Unlike after Escape, the next one opens the
  // editor by itself, with the draft in it.
  cleanup();
  open({ task: cut });
  const box = await field();
  expect(box.value).toBe("Beginning, middle and end");
  await press("Save");
  // Typing goes on while the save is out. The service gets the text as it was when Save was
  // pressed, and the newer words must stay in the field.
  fireEvent.change(box, { target: { value: "Written on while it is saved" } });
  await waitFor(() => expect(held["task"]).toMatchObject({ description: "Beginning, middle and end" }));
  await waitFor(() => expect(screen.getByRole("button", { name: "Save" }).getAttribute("aria-busy")).not.toBe("true"));
  expect((await field()).value).toBe("Written on while it is saved");
  // The user's own save also changes the description underneath the editor; that must not be
  // reported as the work of somebody else.
  expect(screen.queryByText(/Saving replaces/)).toBeNull();
  // Cancel drops the draft for good, so the next pane shows the button instead of an open editor.
  await press("Cancel");
  cleanup();
  open({ task: cut });
  await screen.findByRole("button", { name: "Edit description" });
});

it("says so when somebody else changes the description that is being written", async () => {
  open();
  await press("No description — click to add.");
  fireEvent.change(screen.getByRole("textbox", { name: "Description" }), { target: { value: "My words" } });
  held["task"] = { ...TASK, description: "Words of Ines" };
  // Until the event comes the pane cannot know of the change, so there is no warning yet. Once it
  // comes, the warning appears beside the user's words and does not replace them.
  expect(screen.queryByText(/Saving replaces/)).toBeNull();
  act(() =>
    host.push("onChannelEvent", { slug: "x", type: "work_object.invalidate", entity_type: "task", id: TASK.id }),
  );
  expect(await screen.findByText(/Saving replaces what they wrote/)).toBeTruthy();
  expect(screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Description" }).value).toBe("My words");
});

it("saves over nothing that somebody else has written unseen, such as while the line was away", async () => {
  open();
  await press("No description — click to add.");
  fireEvent.change(screen.getByRole("textbox", { name: "Description" }), { target: { value: "My words" } });
  held["task"] = { ...TASK, description: "Words of Ines" };
  // No event is pushed here, so the refusal is the first sign of the change. A 409 makes the pane
  // read the task again and warn, instead of writing over it.
  serve((method) => (method === "PUT" ? 409 : undefined));
  await press("Save");
  expect(await screen.findByText(/Saving replaces what they wrote/)).toBeTruthy();
  // Each save sends along the description it believes it is replacing, which lets the service
  // notice a conflict.
  const seen = () =>
    engine.requests.flatMap(({ method, body }) => (method === "PUT" ? JSON.parse(body).before.description : []));
  expect(seen()).toEqual([""]);
  serve();
  await press("Save");
  // The second save names the words that the warning was about, so it replaces them knowingly.
  // Only this PUT is expected in the list, so the recorded requests must start anew when serve is
  // called.
  await waitFor(() => expect(seen()).toEqual(["Words of Ines"]));
});

it("gives a refused assignment back and says why", async () => {
  held["agents"] = [
    { id: "a1", name: "Solder" },
    { id: "a2", name: "Porter", assignable: false, nonAssignableReason: "offline" },
  ];
  serve((method) => (method === "PUT" ? 400 : undefined));
  open();
  await press("Assign");
  const menu = within(await screen.findByRole("menu"));
  // An agent that cannot be assigned is still listed, but marked as disabled.
  expect((await menu.findByRole("menuitemradio", { name: /Porter/ })).getAttribute("aria-disabled")).toBe("true");
  fireEvent.click(menu.getByRole("menuitemradio", { name: /Solder/ }));
  expect(await screen.findByText(/^Assign failed: Crewline API 400/)).toBeTruthy();
  // The button carries its old name again, so the refused choice is not left standing. The error
  // stays until a later assignment succeeds.
  expect(screen.getByRole("button", { name: "Assign" })).toBeTruthy();
  serve();
  await press("Assign");
  fireEvent.click(await screen.findByRole("menuitemradio", { name: /Solder/ }));
  await waitFor(() => expect(screen.queryByText(/^Assign failed/)).toBeNull());
});

it("says that something is missing instead of that nothing waits", async () => {
  // Only the plans fail while the other lists arrive empty. Saying that nothing waits would be
  // untrue then, since a plan might.
  serve((_, path) => (path.includes("/plans/") ? 500 : undefined));
  open();
  fireEvent.click(screen.getByRole("tab", { name: "Approvals" }));
  expect(await screen.findByText("Some items could not be loaded.")).toBeTruthy();
  expect(screen.queryByText(/^Nothing to approve/)).toBeNull();
  serve();
  await press("Retry");
  expect(await screen.findByText(/^Nothing to approve/)).toBeTruthy();
});

it("answers a question with its options in the order in which they were pressed", async () => {
  held["questions"] = [{ id: "q1", question: "Who drives?", options: ["Wim", "Leila"], allowCustomAnswer: false }];
  open();
  fireEvent.click(screen.getByRole("tab", { name: "Approvals" }));
  // Pressing an option again takes it back: Wim goes in, Leila goes in, Wim goes out, which leaves
  // only Leila. As no answer of one's own is allowed, there is no text field and the answer is
  // sent empty.
  for (const name of ["Wim", "Leila", "Wim"]) await press(name);
  expect(screen.queryByRole("textbox", { name: /^Answer/ })).toBeNull();
  await press("Answer");
  await waitFor(() =>
    expect(posted()).toMatchObject([{ answer: "", selectedOptions: ["Leila"], answeredBy: "Jonas" }]),
  );
});

it("has the note of a review and the reason against a plan again after a look at the comments", async () => {
  held["plans"] = [{ id: "p1", title: "Move the pump", status: "pending" }];
  open();
  fireEvent.click(screen.getByRole("tab", { name: "Approvals" }));
  await press("Request a review…");
  fireEvent.change(screen.getByLabelText("Note"), { target: { value: "Look at the seal" } });
  await press("Reject…");
  fireEvent.change(screen.getByLabelText("Reason"), { target: { value: "Too late in the year" } });
  // Going to the comments and back must lose neither text, and both forms must open again by
  // themselves.
  for (const name of [/^Comments/, "Approvals"]) fireEvent.click(screen.getByRole("tab", { name }));
  expect(await screen.findByLabelText("Note")).toHaveProperty("value", "Look at the seal");
  expect(await screen.findByLabelText("Reason")).toHaveProperty("value", "Too late in the year");
  // Cancel, unlike a change of tab, throws the texts away, so the same round trip now brings back
  // closed forms.
  for (const cancel of screen.getAllByRole("button", { name: "Cancel" })) fireEvent.click(cancel);
  for (const name of [/^Comments/, "Approvals"]) fireEvent.click(screen.getByRole("tab", { name }));
  await screen.findByRole("button", { name: "Reject…" });
  expect(screen.queryByLabelText("Note")).toBeNull();
});

it("goes on as a comment with what is being typed when somebody else answers", async () => {
  const [mine, other] = [
    { id: "q1", question: "Who drives?", options: [], allowCustomAnswer: true },
    { id: "q2", question: "Install it?", options: ["Approve", "Reject"], allowCustomAnswer: false },
  ];
  held["questions"] = [mine, other];
  held["plans"] = [{ id: "p1", title: "Move the pump", status: "pending" }];
  open();
  fireEvent.click(screen.getByRole("tab", { name: "Approvals" }));
  await press("Reject…");
  fireEvent.change(screen.getByLabelText("Reason"), { target: { value: "Too late in the year" } });
  const field = await screen.findByRole("textbox", { name: /^Answer/ });
  field.focus();
  fireEvent.change(field, { target: { value: "I can, on Monday" } });
  // Somebody else settles both the question and the plan while text for each is unfinished. The
  // second question stays open, so the approvals still have something waiting.
  held["questions"] = [{ ...mine, status: "answered", answer: "Wim" }, other];
  held["plans"] = [{ id: "p1", title: "Move the pump", status: "approved" }];
  const event = { slug: "x", type: "work_object.invalidate", entity_type: "task", id: TASK.id };
  act(() => host.push("onChannelEvent", event));
  // Neither text has a place left where it was written, so both move into the comment box with a
  // blank line between them. The keyboard follows, with the caret at the end, so that typing can
  // go on.
  await waitFor(() => expect(box().value).toBe("Too late in the year\n\nI can, on Monday"));
  expect([document.activeElement, box().selectionStart]).toEqual([box(), box().value.length]);
});

it("takes no answer for one that came too late when it is seen before it is known to have arrived", async () => {
  const question = { id: "q1", question: "Who drives?", options: [], allowCustomAnswer: true };
  held["questions"] = [question];
  serve((method, path) => {
    if (method !== "POST" || !path.includes("/q1/")) return undefined;
    // The answer is stored without the trailing space that was typed, and the connection drops
    // before the client hears of it.
    held["questions"] = [{ ...question, status: "answered", answer: "I can" }];
    return "drop";
  });
  open();
  fireEvent.click(screen.getByRole("tab", { name: "Approvals" }));
  fireEvent.change(await screen.findByRole("textbox", { name: /^Answer/ }), { target: { value: "I can " } });
  await press("Answer");
  // The event may go out only after the service has taken the answer; otherwise the read it causes
  // could still find the question open.
  await waitFor(() => expect(held["questions"]).not.toEqual([question]));
  act(() =>
    host.push("onChannelEvent", { slug: "x", type: "work_object.invalidate", entity_type: "task", id: TASK.id }),
  );
  await screen.findByText("answered");
  fireEvent.click(screen.getByRole("tab", { name: /^Comments/ }));
  // The stored answer is the user's own, apart from the space, so it must not be taken for
  // somebody else's and moved into the comment box.
  expect(box().value).toBe("");
});

it("closes with Escape, but first what is open inside", async () => {
  const onClose = open();
  expect(document.activeElement?.getAttribute("aria-label")).toBe("Close");
  await press("No description — click to add.");
  // The first Escape goes to the innermost open thing, the editor, and only the second one reaches
  // the pane.
  fireEvent.keyDown(window, { key: "Escape" });
  expect(onClose).not.toHaveBeenCalled();
  expect(screen.queryByRole("textbox", { name: "Description" })).toBeNull();
  // The keyboard goes on beside where the editor stood.
  await waitFor(() => expect(document.activeElement?.closest(".task-details")).toBeTruthy());
  fireEvent.keyDown(window, { key: "Escape" });
  expect(onClose).toHaveBeenCalledTimes(1);
});

it("puts aside with Escape what is being changed, and has it again", async () => {
  held["comments"] = [comment("c1", { authorId: "usr_me" })];
  held["plans"] = [{ id: "p1", title: "Move the pump", status: "pending" }];
  open();
  // Each row names a tab, the button that opens an editor there, and the label of its field. The
  // comment belongs to the signed-in user and the plan is pending, so all three can be opened.
  const editors = [
    [/^Comments/, "Edit comment", "Comment"],
    [/^Comments/, "No description — click to add.", "Description"],
    ["Approvals", "Reject…", "Reason"],
  ] as const;
  for (const [tab, opener, label] of editors) {
    fireEvent.click(screen.getByRole("tab", { name: tab }));
    await press(opener);
    fireEvent.change(screen.getByLabelText(label), { target: { value: `My ${label}` } });
    fireEvent.keyDown(window, { key: "Escape" });
    expect(screen.queryByLabelText(label)).toBeNull();
    // After a look at another task, too, it waits until it is asked for.
    cleanup();
    open();
    fireEvent.click(screen.getByRole("tab", { name: tab }));
    await press(opener);
    expect(screen.getByLabelText(label)).toHaveProperty("value", `My ${label}`);
    // The kept text is dropped before the next round, so each editor is left closed behind the
    // following one.
    await press("Cancel");
  }
});

it("shows a half-written description again without taking the keyboard", async () => {
  open();
  await press("No description — click to add.");
  const description = () => screen.getByRole("textbox", { name: "Description" });
  expect(document.activeElement).toBe(description());
  fireEvent.change(description(), { target: { value: "Half" } });
  cleanup();
  open();
  expect(description()).toHaveProperty("value", "Half");
  // Only an editor that the user opens takes the focus. One that comes back with the pane must
  // leave it alone.
  expect(document.activeElement).not.toBe(description());
});

it("has nothing again of a change that was left with Escape before anything was written", async () => {
  held["comments"] = [comment("c1", { authorId: "usr_me" })];
  open();
  await press("Edit comment");
  // The text was never changed, so there is no draft to keep and the editor must stay closed next
  // time.
  fireEvent.keyDown(window, { key: "Escape" });
  cleanup();
  open();
  await screen.findByRole("button", { name: "Edit comment" });
  expect(screen.queryByLabelText("Comment")).toBeNull();
});

it("tries once more with the agent that failed, whatever is being answered, and edits only one's own words", async () => {
  const failed = "**@Solder** couldn't complete this: it hit an error.";
  held["comments"] = [
    comment("c1", { content: "@[agent:a1|Solder] and @[agent:a2|Porter], look" }),
    comment("c2", { authorId: null, authorName: "Crewline", authorType: "system", content: failed }),
    comment("c3", { authorId: "usr_me", content: "Mine" }),
  ];
  open();
  await screen.findByTestId("mention-dispatch-actions");
  const [reply] = screen.getAllByRole("button", { name: "Reply" });
  // A reply to c1 is open while the retry is pressed. The retry is a comment of its own: it has no
  // parentId, calls only the agent named in the failure, and leaves the open reply as it was.
  fireEvent.click(reply as HTMLElement);
  await press("Retry");
  await waitFor(() => expect(posted()).toHaveLength(1));
  expect(posted()[0]).toMatchObject({ content: "@[agent:a1|Solder] and @Porter, look" });
  expect(posted()[0]).not.toHaveProperty("parentId");
  expect(screen.getByText("Replying to Ines")).toBeTruthy();

  fireEvent.click(
    within(screen.getByText("Mine").closest("article") as HTMLElement).getByRole("button", { name: "Edit comment" }),
  );
  fireEvent.change(screen.getByRole("textbox", { name: "Comment" }), { target: { value: " Changed " } });
  serve((method) => (method === "PUT" ? 403 : undefined));
  await press("Save");
  expect(await screen.findByText(/^Edit failed: /)).toBeTruthy();
  // After the refused save the editor must survive a look at another tab, with the text just as
  // typed, spaces included.
  for (const name of ["Activity", /^Comments/]) fireEvent.click(screen.getByRole("tab", { name }));
  expect(screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Comment" }).value).toBe(" Changed ");
});
