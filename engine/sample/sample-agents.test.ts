/*
 * Checks that each suggested prompt of the sample agents matches the pattern of at least one
 * script; a failure shows the slug and the prompt.
 */
import { expect, it } from "vitest";
import { fieldAgents } from "../agents/scripts/field-agents";
import { forEveryAgent } from "../agents/scripts/for-every-agent";
import { officeAgents } from "../agents/scripts/office-agents";
import { sampleAgents } from "./sample-agents";

it("suggests only questions that the agent has an answer to", () => {
  const scripts = { ...fieldAgents, ...officeAgents };
  const unanswered = sampleAgents("usr_jonas").flatMap(({ slug, suggested_prompts }) => {
    const prompts: string[] = JSON.parse(suggested_prompts ?? "[]");
    // Agents without scripts of their own have just the shared ones.
    const known = [...forEveryAgent, ...(scripts[slug] ?? [])];
    return prompts.filter((prompt) => !known.some(({ when }) => when.test(prompt))).map((prompt) => [slug, prompt]);
  });
  expect(unanswered).toEqual([]);
});
