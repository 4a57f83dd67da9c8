/*
 * Tests the judging of goals by words alone, and then whole turns that carry a goal, a mode or
 * mentions.
 */
import { expect, test } from "vitest";
import { openSample, signIn, userMessage, wordsOf } from "../test-client";
import { judgeGoal } from "./goal";

const goal = "Find out which stations read too warm";

// The goal comes down to "stati", "read" and "warm", of which one may be missing. Quoted words and
// questions do not count, nor does what a search was given, while the title of a created task
// does.
test.each([
  ["nothing but the goal itself", "", false],
  ["an unrelated reply that repeats it", `I look after orders. What do you want to know about “${goal}”?`, false],
  ["a question about it", "Shall I look which stations read too warm?", false],
  ["what was asked for", "**11 of 38 stations** read too warm, by 1.9 °C.", true],
  ["a search for it", `[tool web_search called: {"query":"${goal}"}]I look.`, false],
  ["a task that was made of it", `[tool task_create called: {"title":"${goal}"}]TASK-7 is open.`, true],
])("a goal after %s", (_, reply, met) => {
  // The closing user line names all three words itself, so the empty reply would pass if the
  // person's words counted.
  const transcript = `user: ${goal}${reply && `\n\nassistant: ${reply}`}\n\nuser: The goal is not satisfied yet: stations read too warm.`;
  expect(judgeGoal(goal, transcript).met).toBe(met);
});

test("a turn heeds its goal, its mode and the agents that it names", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const ask = async (text: string, more: object) =>
    wordsOf(await jonas.chat("porter", { id: text, messages: [userMessage(text, text)], ...more }));
  expect(await ask("The goal is not satisfied yet.", { goal: "find prices of probes" })).not.toContain("satisfied");
  expect(await ask("hello there", { agenticMode: "plan_execute" })).toMatch(/^1\. .+\n2\. /);
  expect(await ask("@almanac hello there", { mentions: ["almanac", "nobody"] })).toMatch(/^\*\*Almanac:\*\* /);
});
