/*
 * Tests the controller, the reducer and the list of sessions together against a fake host. Each
 * test lets that host tell events or settle calls, and then looks at the state, the status or the
 * calls that were made. The list and the classic controllers live in module variables, so the
 * user's data is cleared before each test; otherwise sessions of one would show up in the next.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { clearUserAuth } from "../../core/session";
import { fakeSessionHost } from "../testing/fake-session";
import { createCodeSessionController } from "./session-controller";
import {
  addCodeSession,
  endReplacedSessions,
  findCodeSession,
  getProjectCodeSessionController,
  listCodeSessions,
  removeCodeSession,
  titleCodeSession,
} from "./session-list";
import { codeSessionStatusOf } from "./session-status";
import { useProjectsNeedingYou } from "./use-code-sessions";

let session = fakeSessionHost();
let ctl = createCodeSessionController(session.host);
beforeEach(() => {
  clearUserAuth();
  session = fakeSessionHost();
  ctl = createCodeSessionController(session.host);
});

/**
 * One line for each item, led by its key, so that a comparison checks kind, order and content at
 * once.
 */
const shown = () =>
  ctl.getState().items.map((item) => {
    if (item.kind === "user" || item.kind === "assistant") return `${item.key} ${item.text}`;
    return item.kind === "tool" ? `${item.key} ${item.tool} ${item.permission?.status ?? ""}`.trim() : item.key;
  });

it("loses nothing of what the host tells before it has answered the start", async () => {
  session.host.codeSessionStart.mockImplementation(async () => {
    // Belongs to another session: its "isolated" must not end up as the mode.
    session.tell("session-start", { sessionId: "another", mode: "isolated" });
    session.tell("session-start", { mode: "trusted", label: "offsets" });
    session.tell("text-delta", { text: "I look" });
    session.tell("text-delta", { text: " around." });
    return { ok: true, sessionId: "one", mode: "trusted" };
  });
  await ctl.start("prj", "root", "  Wait for the sensor \n");
  expect(session.host.codeSessionStart).toHaveBeenCalledExactlyOnceWith("prj", "root", "Wait for the sensor");
  expect(ctl.getState()).toMatchObject({ phase: "live", mode: "trusted", label: "offsets", lastSeq: 4 });

  // Both events carry the id "c1" and so make one item, "t3". The text after it opens "a4" instead
  // of growing "a2".
  session.tell("tool-start", { toolUseId: "c1", tool: "Read" });
  session.tell("tool-auto-allowed", { toolUseId: "c1", tool: "Read" });
  session.tell("text-delta", { text: "Found it." });
  session.tell("text-delta", { text: "from another", sessionId: "another" });
  // lastSeq has passed 4 by now, so this text is refused and leaves no item.
  session.tell("text-delta", { text: "told twice", seq: 4 });
  session.tell("turn-end", { ok: true, denials: 0 });
  expect(shown()).toEqual(["u1 Wait for the sensor", "a2 I look around.", "t3 Read", "a4 Found it.", "e5"]);
  expect(codeSessionStatusOf(ctl.getState())).toBe("ready");

  // A second prompt was sent while the first turn still ran: its work goes on.
  session.tell("text-delta", { text: "And now" });
  expect(codeSessionStatusOf(ctl.getState())).toBe("working");
});

it("says why nothing has begun, and keeps a session from running on unseen", async () => {
  // The rejection turns into the code "session-error", whose sentence is the notice expected
  // below.
  session.host.codeSessionStart.mockRejectedValueOnce(new Error("gone"));
  await ctl.start("prj", "root", "Go");
  expect(ctl.getState()).toMatchObject({
    phase: "idle",
    items: [],
    notice: "The session failed to start. Try again.",
  });
  // Not awaited yet, so dispose comes while no session id is known. The cancel of "one" is then
  // made by start itself, once the host has answered.
  const starting = ctl.start("prj", "root", "Go");
  ctl.dispose();
  await starting;
  expect(session.host.codeSessionCancel).toHaveBeenCalledExactlyOnceWith("one");
  expect(session.listening()).toBe(0);
});

it("sends one answer to a question, and takes another only when the host still waits for it", async () => {
  await ctl.start("prj", "root", "Go");
  session.ask("r1");
  expect(codeSessionStatusOf(ctl.getState())).toBe("needs-you");
  // After "session-error" the question may be answered again, so the second round reaches the
  // host. After "unknown-request" it may not, so the single try behind the loop sends nothing.
  for (const code of ["session-error", "unknown-request"]) {
    // Of each pair only "allow" is sent. Two rounds thus make the two calls that are counted
    // below.
    const answers = [ctl.answer("r1", "allow"), ctl.answer("r1", "deny")];
    await session.take({ ok: false, code });
    await Promise.all(answers);
  }
  await ctl.answer("r1", "allow");
  expect(session.host.codeSessionAnswer).toHaveBeenCalledTimes(2);
  const tool = ctl.getState().items.at(-1);
  expect(tool).toMatchObject({ permission: { answering: false, error: "That approval is no longer pending." } });

  // The failed answers have left the question pending, so the end of the session turns it into
  // cancelled.
  session.tell("session-end", { reason: "idle" });
  expect(shown()).toEqual(["u1 Go", "t2 Bash cancelled"]);
  expect(ctl.getState()).toMatchObject({ phase: "ended", turnActive: false, end: { reason: "idle", code: null } });
});

it("lists sessions by their first prompt, and marks the projects that wait for somebody", async () => {
  const first = addCodeSession("prj", "root", session.host);
  const second = addCodeSession("prj", "root", session.host);
  expect(listCodeSessions().map(({ key }) => key)).toEqual([second.key, first.key]);
  // The eleven words with their blanks are 55 characters, and the line break shrinks into the last
  // blank. With "titled" that makes 61, one over the limit of 60, so 59 are kept and the ellipsis
  // is the 60th.
  titleCodeSession(first.key, `${"long ".repeat(11)}\n titled`);
  // A session is named only once, so this has no effect.
  titleCodeSession(first.key, "another");
  expect(findCodeSession(first.key)?.title).toBe(`${"long ".repeat(11)}titl`.slice(0, 59).concat("…"));

  const { result } = renderHook(useProjectsNeedingYou);
  await act(() => first.ctl.start("prj", "root", "Go"));
  act(() => session.ask("r1"));
  // Kept to compare the object itself: more text changes the session but not which projects wait,
  // so the very same set has to come back.
  const waiting = result.current;
  expect([...waiting]).toEqual(["prj"]);
  act(() => session.tell("text-delta", { text: "more" }));
  expect(result.current).toBe(waiting);

  act(() => removeCodeSession(first.key));
  expect(session.host.codeSessionCancel).toHaveBeenCalledExactlyOnceWith("one");
  expect([result.current.size, listCodeSessions().length]).toEqual([0, 1]);
  // Clearing the user also drops the second session, which was never started.
  act(() => clearUserAuth());
  expect(listCodeSessions()).toEqual([]);
});

it("ends the classic session of a folder that another one replaces, also one that is still starting", async () => {
  const old = getProjectCodeSessionController("prj", "old", session.host);
  const kept = getProjectCodeSessionController("prj", "new", session.host);
  // Still starting when it is replaced, so its cancel can only follow the host's answer.
  const starting = old.start("prj", "old", "Go");
  endReplacedSessions("prj", "new");
  await starting;
  await vi.waitFor(() => expect(session.host.codeSessionCancel).toHaveBeenCalledExactlyOnceWith("one"));
  expect(getProjectCodeSessionController("prj", "new")).toBe(kept);
  // The replaced controller has left the map, so asking for the old folder again makes a new one.
  expect(getProjectCodeSessionController("prj", "old")).not.toBe(old);
});
