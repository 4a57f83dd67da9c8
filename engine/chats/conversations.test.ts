/*
 * Checks that questions left out of a long conversation stay left out.
 */
import { expect, onTestFinished, test } from "vitest";
import { builtInMind } from "../agents/built-in-mind";
import { Engine } from "../engine";
import { temporaryFolder } from "../test-client";

test("a question that is changed stands there once, however many were changed before", () => {
  const engine = new Engine(temporaryFolder(), builtInMind, 1000);
  onTestFinished(() => engine.close());
  const { conversations } = engine;
  const { id } = conversations.create({ userId: "jonas", agentId: "almanac" });
  const say = (question: string) => {
    conversations.keep(id, { id: question, role: "user", content: question });
    conversations.keep(id, { id: `${question}!`, role: "assistant", content: question }, undefined, question);
  };
  for (let day = 1; day <= 300; day++) {
    say(`slip ${day}`);
    // Only the newest 200 shown messages, about 34 days, bound what counts towards the 400 left
    // out at most, so 68 count at the end. Counted over all days, 402 would exceed it on day 201.
    conversations.goBy(id, [], [`slip ${day}`]);
    for (const question of ["as meant", "more", "most"]) say(`${question} ${day}`);
  }
  expect(conversations.count(id)).toBe(300 * 6);
});
