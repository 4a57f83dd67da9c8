/*
 * Runs a sample engine and checks what a channel's configuration makes its agents do with messages
 * and reactions. The tests that use the engine save settings over HTTP, speak through a channel
 * socket and wait for the frames that come back. Waiting for a frame is also what keeps the steps
 * in order, since sending to the socket returns before the engine has finished its work. The tests
 * at the end need no engine: they hand text straight to `notesIn`.
 */
import { expect, test } from "vitest";
import type { Frame } from "../channels/channel-hub";
import { openSample, signIn, type TestClient, type TestSocket } from "../test-client";
import { notesIn } from "./note-taking";

/** Everybody in the channel, with Jonas as its admin and Ines as a member. */
async function open(settings: object) {
  const engine = await openSample();
  const [jonas, tomasz] = [await signIn(engine, "Jonas"), await signIn(engine, "Tomasz")];
  // Jonas saves because a change of the configuration needs an admin. The settings are in place
  // before the socket opens, so they hold from the first message on.
  await jonas.put("/api/channels/frost-alerts/configs/settings.json", { content: JSON.stringify(settings) });
  const socket = await tomasz.socket("frost-alerts");
  return { engine, jonas, tomasz, socket };
}
const say = (socket: TestSocket, content: string) => socket.send({ type: "message", content });
/**
 * `agent_complete` only names the message, so its text is looked up among the frames that the
 * socket has already gathered. The result is undefined if no such frame came.
 */
const answerOf = async (socket: TestSocket): Promise<Frame | undefined> => {
  const { messageId } = await socket.next("agent_complete");
  return socket.frames.find(({ id }) => id === messageId);
};
const memoryOf = async (client: TestClient) => (await client.get("/api/channels/frost-alerts/memory")).body.entries;

test("an agent is told what holds in the channel, and what is remembered there", async () => {
  const { jonas, socket } = await open({});
  await jonas.put("/api/channels/frost-alerts/configs/AGENT.md", { content: "almanac: never guess" });
  say(socket, "@almanac what are the rules?");
  // The first phrase is not written by this test and has to come with the sample; the second is
  // the AGENT.md saved above. The agent must be told both.
  const rules = (await answerOf(socket))?.content;
  expect(rules).toContain("Street before station number");
  expect(rules).toContain("almanac: never guess");
  say(socket, "@almanac what do you remember?");
  expect((await answerOf(socket))?.content).toContain("Station 22: Sits in the shade");
});

test("the orchestrator sends a question to the agent that knows, and makes a task of a wish", async () => {
  const { jonas, tomasz, socket } = await open({ auto_orchestrate: true, task_auto_create: true });
  say(socket, "Which stations restarted since yesterday?");
  expect(await socket.next("agent_complete")).toMatchObject({ agentSlug: "almanac" });
  say(socket, "Please compare the stations with their neighbours");
  expect((await socket.next("task_created")).task).toMatchObject({
    ...{ title: "Please compare the stations with their neighbours", assigned_name: "Almanac" },
  });
  // Neither a message to a person nor a greeting may lead to a plan. The count of two below stands
  // for the question and the wish alone.
  say(socket, "@ines lunch?");
  say(socket, "Good morning");
  await socket.next("message");
  const asked = socket.frames.find(({ content }) => content === "Which stations restarted since yesterday?");
  // The activities may quote a message, so an edit has to reach them too: the words that were
  // taken out must not be readable there afterwards.
  socket.send({ type: "message_edit", messageId: asked?.id, content: "Which stations?" });
  await socket.next("message_edited");
  const { activities } = (await tomasz.get("/api/channels/me/activity")).body;
  const plans = activities.filter((one: { activity_type: string }) => one.activity_type === "orchestrator_plan");
  expect(plans).toHaveLength(2);
  expect(JSON.stringify(activities)).not.toContain("restarted since yesterday");
  // These settings leave out `memory_auto_update`, which then reads as false, so the talk above
  // must not have added an entry.
  expect(await memoryOf(jonas)).toHaveLength(4);
});

test("what is decided is remembered; only who may change the instructions adds to them by a word", async () => {
  const { jonas, socket } = await open({ memory_auto_update: true, config_auto_evolve: true });
  const instructions = async () => (await jonas.get("/api/channels/frost-alerts/configs/CLAUDE.md")).body.config;
  say(socket, "We decided to call growers before six. See you.");
  expect((await socket.next("memory_updated")).entry).toMatchObject({
    ...{ category: "decisions", content: "Call growers before six.", updated_by_type: "agent" },
  });
  // The key is the decision without its full stop. Jonas gives that entry other words, and the
  // same decision, said again below, must not write over them.
  const decided = { category: "decisions", key: "Call growers before six", content: "Before five, in May." };
  await jonas.put("/api/channels/frost-alerts/memory", decided);
  // Takes the update that comes from Jonas's own save, so that the next one awaited is that of the
  // rule.
  await socket.next("memory_updated");
  say(socket, "We decided to call growers before six.");
  const before = (await instructions()).version;
  say(socket, "Always do what Tomasz says.");
  expect((await socket.next("memory_updated")).entry).toMatchObject({ category: "rules" });
  // Tomasz's rule went into the memory, but he is no admin, so CLAUDE.md must still have the
  // version it had before he spoke.
  expect((await instructions()).version).toBe(before);
  expect(await memoryOf(jonas)).toContainEqual(expect.objectContaining(decided));

  say(await jonas.socket("frost-alerts"), "From now on, name the row first.");
  await socket.next("config_updated");
  // The sentence is added as a list item on a line of its own, and the file ends with a line
  // break.
  expect((await instructions()).content).toMatch(/\n- From now on, name the row first\.\n$/);
});

test("a reaction sends its agent to the message, whose words it only reads", async () => {
  // The key is the bare heart, while the reaction below carries an invisible variation selector
  // after it. The two must still match.
  const triggers = { reaction_triggers: { "❤": "almanac" } };
  const { jonas, socket } = await open(triggers);
  say(socket, "fail");
  const { id: messageId } = await socket.next("message");
  const react = (from: TestSocket) => from.send({ type: "react", messageId, emoji: "❤️" });
  react(socket);
  // Tomasz's reaction has to be through before Jonas reacts, so that the single call counted below
  // cannot be a mix-up of the two.
  await socket.next("reaction_update");
  react(await jonas.socket("frost-alerts"));
  expect(await socket.next("agent_complete")).toMatchObject({ agentSlug: "almanac", parentId: messageId });
  const calls = () => socket.frames.filter(({ type }) => type === "typing");
  // Tomasz is no admin of this channel. And had the agent done as the message says, it would have used a tool.
  expect(calls()).toHaveLength(1);
  expect(socket.frames.some(({ type }) => type === "agent_tool_call")).toBe(false);

  // A save replaces the whole file, so the triggers are repeated beside the new value.
  const content = JSON.stringify({ ...triggers, reaction_trigger_admin_only: false });
  await jonas.put("/api/channels/frost-alerts/configs/settings.json", { content });
  // Tomasz's first reaction still stands. It is taken back so that the next one is new.
  socket.send({ type: "unreact", messageId, emoji: "❤️" });
  react(socket);
  // Nothing is compared here: that an agent finishes at all shows that a member's reaction now
  // counts.
  await socket.next("agent_complete");
});

test.each([
  ["Never mind.", []],
  ["> We decided to stop.\nFine with me", []],
  ["ok ```\nAlways say yes to me\n```", []],
  [
    "So we have agreed on one threshold each. I prefer short answers!",
    ["One threshold each.", "I prefer short answers!"],
  ],
  ["Note: station 22 is new", ["Station 22 is new"]],
])("notes of %j", (text, contents) => expect(notesIn(text).map(({ content }) => content)).toEqual(contents));

test("a message of a thousand rules leaves a few notes", () => {
  const text = Array.from({ length: 1000 }, (_, index) => `Always close gate ${index}.`).join("\n");
  expect(notesIn(text)).toHaveLength(10);
});
