/*
 * Tests `ChatThread` from outside, over replies that each test streams by hand. `openThread`
 * connects a thread to a fake engine that records every turn and leaves its stream open until the
 * test writes an end, closes it or cancels. Most steps wait for the thread to be idle first, since
 * it ignores `regenerate`, `edit` and `showBranch` while a turn runs.
 */
import { waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { ChatThread, messageText, type Turn, userMessage } from ".";

/** Turns whose replies are written by hand. */
function openThread() {
  const thread = new ChatThread([]);
  const turns: { turn: Turn; write: (...events: object[]) => void; end: () => void }[] = [];
  thread.connect({
    async send(turn) {
      let stream: ReadableStreamDefaultController<Uint8Array>;
      const body = new ReadableStream<Uint8Array>({
        start(controller) {
          stream = controller;
          // A cancelled turn breaks the stream off with an error, which the thread tells from a
          // lost connection by the aborted signal.
          turn.signal.addEventListener("abort", () => controller.error(turn.signal.reason));
        },
      });
      // One call makes one chunk, however many events it holds, each framed as a `data:` line and
      // a blank line.
      const write = (...events: object[]) =>
        stream.enqueue(new TextEncoder().encode(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join("")));
      // Closing without a finish event is how a test lets a reply break off.
      turns.push({ turn, write, end: () => stream.close() });
      return new Response(body);
    },
  });
  const shown = () => thread.state.getState().messages.map((message) => messageText(message));
  // Turns count from 0 across the whole thread, also those that `regenerate` and `edit` start. The
  // wait is for the thread to call `send`.
  const turn = async (at: number) => {
    await waitFor(() => expect(turns.length).toBeGreaterThan(at));
    return turns[at]!;
  };
  return { thread, shown, turn };
}

/**
 * The id is the same each time, so the deltas of one reply grow a single text part.
 */
const say = (delta: string) => ({ type: "text-delta", id: "t", delta });
const FINISH = { type: "finish" };

it("puts a reply together as it comes, and keeps what the page says until it has ended", async () => {
  const { thread, shown, turn } = openThread();
  thread.send("Where to begin?");
  const first = await turn(0);
  first.write({ type: "start", messageId: "stored" }, { type: "text-start", id: "t" }, say("At the "));
  first.write(say("top"), { type: "tool-input-start", toolCallId: "c", toolName: "look" });
  await waitFor(() => expect(shown()).toEqual(["Where to begin?", "At the top"]));

  // What the user types is refused during a turn, but what the page appends is held and starts the
  // second turn once FINISH has come.
  expect(thread.send("typed")).toBe(false);
  thread.append("an answer");
  first.write({ type: "tool-output-available", toolCallId: "c", output: 1 }, { type: "unknown" }, FINISH);
  const second = await turn(1);
  // The id from the start event has taken the place of the one made on the page.
  expect(second.turn.messages.map(({ id }) => id)[1]).toBe("stored");
  expect(second.turn.messages[1]?.parts[1]).toMatchObject({ toolName: "look", result: 1 });
  // The fourth message, left out here, is the reply that the second turn has just opened.
  expect(shown().slice(0, 3)).toEqual(["Where to begin?", "At the top", "an answer"]);
});

it("keeps each version of a question and of an answer in its branch", async () => {
  const { thread, shown, turn } = openThread();
  thread.send("one");
  (await turn(0)).write(say("1"), FINISH);
  await waitFor(() => expect(thread.isRunning).toBe(false));
  const [asked, reply] = thread.state.getState().messages;
  thread.regenerate(reply!.key);
  const again = await turn(1);
  // The new answer is a version beside the old one: the turn carries the question alone, names the
  // old answer in `replaces`, and has nothing to set aside.
  expect(again.turn).toMatchObject({ replaces: reply!.id, messages: [{ id: asked!.id }], aside: [] });
  again.write(say("I"), FINISH);
  await waitFor(() => expect(thread.isRunning).toBe(false));
  thread.edit(asked!.key, "two");
  const changed = await turn(2);
  expect(changed.turn.aside).toContain(asked!.id);
  changed.write(say("2"), FINISH);
  await waitFor(() => expect(shown()).toEqual(["two", "2"]));
  await waitFor(() => expect(thread.isRunning).toBe(false));
  // Each question remembers which of its answers was chosen last, so going back to "one" shows "I"
  // and not "1".
  thread.showBranch(thread.state.getState().messages[0]!.key, -1);
  expect(shown()).toEqual(["one", "I"]);
  thread.showBranch(thread.state.getState().messages[1]!.key, -1);
  expect(shown()).toEqual(["one", "1"]);
  expect(thread.branchOf(reply!.key)).toEqual({ number: 1, count: 2 });
});

it("takes back what was asked in other words, with what followed, and nothing else", async () => {
  const { thread, turn } = openThread();
  const answered = async (at: number) => {
    const asked = await turn(at);
    asked.write(say(`${at}`), FINISH);
    await waitFor(() => expect(thread.isRunning).toBe(false));
    return asked.turn.aside;
  };
  thread.send("one");
  await answered(0);
  thread.send("two");
  await answered(1);
  const all = thread.state.getState().messages;
  thread.regenerate(all[1]!.key);
  // The second question hangs below the old answer, yet it is not taken back while the first
  // question is the very one being answered.
  expect(await answered(2)).toEqual([]);
  thread.showBranch(thread.state.getState().messages[1]!.key, -1);
  thread.edit(all[0]!.key, "first");
  // Another version of the first question sets aside the old one and all below it. The replies are
  // in the list too, hence `arrayContaining`.
  expect(await answered(3)).toEqual(expect.arrayContaining([all[0]!.id, all[2]!.id]));
});

it("puts an answer that is made anew in the place of the one that the engine keeps", async () => {
  const { thread, turn } = openThread();
  const idle = () => waitFor(() => expect(thread.isRunning).toBe(false));
  const again = () => thread.regenerate(thread.state.getState().messages[1]!.key);
  thread.send("Which road?");
  (await turn(0)).write({ type: "start", messageId: "first" }, say("The long one"), FINISH);
  await idle();
  again();
  // This version gets an id but no words, so it has no parts when it is cancelled.
  (await turn(1)).write({ type: "start", messageId: "second" });
  await waitFor(() => expect(thread.state.getState().messages[1]!.id).toBe("second"));
  thread.cancel();
  await idle();
  again();
  const third = await turn(2);
  // The wordless "second" is passed over, and the newest version with words is "first". The third
  // reply then takes the place of the empty one in the tree.
  expect(third.turn.replaces).toBe("first");
  third.write({ type: "start", messageId: "third" }, say("The short one"), FINISH);
  await idle();
  thread.showBranch(thread.state.getState().messages[1]!.key, -1);
  again();
  // "first" is on screen again, but `replaces` names the newest version with words, not the one
  // shown.
  expect((await turn(3)).turn.replaces).toBe("third");
});

it("tells a reply that was stopped from one that broke off", async () => {
  const { thread, turn } = openThread();
  const last = () => thread.state.getState().messages.at(-1)?.status.type;
  thread.send("one");
  (await turn(0)).write(say("half a"));
  thread.cancel();
  await waitFor(() => expect(last()).toBe("cancelled"));
  // Needs no wait for idle: the thread stops running before it publishes the status seen above.
  thread.send("two");
  (await turn(1)).end();
  await waitFor(() => expect(last()).toBe("failed"));
});

it("keeps what never got there below whatever becomes of the message before it", async () => {
  const { thread, shown, turn } = openThread();
  const idle = () => waitFor(() => expect(thread.isRunning).toBe(false));
  const keyAt = (at: number) => thread.state.getState().messages[at]!.key;
  // Builds three questions, each with a reply that broke off before its first part.
  for (const [at, text] of ["one", "two", "three"].entries()) {
    thread.send(text);
    (await turn(at)).end();
    await idle();
  }
  // The first reply is empty, so the new one fills its place and the questions below stay where
  // they are.
  thread.regenerate(keyAt(1));
  (await turn(3)).write(say("1"), FINISH);
  await waitFor(() => expect(shown()).toEqual(["one", "1", "two", "", "three", ""]));
  await idle();
  // Now the reply has words, so a second version is added beside it, and "two" and "three" move
  // below that one.
  thread.regenerate(keyAt(1));
  (await turn(4)).write(say("I"), FINISH);
  await waitFor(() => expect(shown()).toEqual(["one", "I", "two", "", "three", ""]));
  await idle();
  thread.edit(keyAt(0), "four");
  const last = await turn(5);
  // The questions carried along stand below "four" in the tree, but the turn ends at the message
  // to be answered.
  expect(last.turn.messages.map((message) => messageText(message))).toEqual(["four"]);
  last.write(say("4"), FINISH);
  await waitFor(() => expect(shown()).toEqual(["four", "4", "two", "", "three", ""]));
  await idle();
  // Stepping back carries them too, to the end of the older branch.
  thread.showBranch(keyAt(0), -1);
  expect(shown()).toEqual(["one", "I", "two", "", "three", ""]);
});

it("sends nothing that the user writes while an answer comes by another way, and stops that", () => {
  const { thread } = openThread();
  const stopped: string[] = [];
  const end = thread.awaitReply(() => stopped.push("stopped"));
  expect(thread.send("two")).toBe(false);
  // `cancel` calls the given stop function, but the thread stays busy until `end` is called.
  thread.cancel();
  end();
  expect([stopped, thread.send("two")]).toEqual([["stopped"], true]);
});

it("says words again that were left without an answer, and takes nothing else away", async () => {
  const { thread, shown, turn } = openThread();
  thread.load([userMessage("one"), userMessage("two")]);
  thread.send("one");
  // A repeated text reuses the old message only if a reply to it stands in the thread. These two
  // have none, so "one" is asked as a new message at the end.
  expect((await turn(0)).turn.messages.map((message) => messageText(message))).toEqual(["one", "two", "one"]);
  expect(shown().slice(0, 3)).toEqual(["one", "two", "one"]);
});
