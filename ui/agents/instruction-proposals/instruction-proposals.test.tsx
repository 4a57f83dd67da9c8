/*
 * Tests the comparison of lines, the reading of the engine's answer to a decision, and the card
 * from its first load to the next proposal. The first two run on plain values, the card on a
 * stubbed global fetch.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { diffLines, diffSummary } from "./diff-lines";
import { interpretProposalDecision } from "./instruction-proposal";
import { InstructionProposalCard } from "./instruction-proposal-card";

afterEach(() => {
  vi.unstubAllGlobals();
});

const many = (count: number) => Array.from({ length: count }, () => "x").join("\n");

// The expected text holds the lines joined by "|", each behind its sign. An empty text counts as
// one empty line, so "" to "a" gives "-|+a", and "\r\n" ends a line just as "\n" does.
test.each([
  ["a\r\nb", "a\nb", " a| b"],
  ["a\nb\nc", "a\nB\nc", " a|-b|+B| c"],
  ["", "a", "-|+a"],
  ["a", "a\n", " a|+"],
])("%j becomes %j", (before, after, expected) => {
  const signs = { same: " ", add: "+", del: "-" };
  const shown = diffLines(before, after).map(({ op, text }) => signs[op] + text);
  expect(shown.join("|")).toBe(expected);
});

test("very long texts are not compared line by line", () => {
  expect(diffSummary(diffLines(many(2000), many(2000)))).toEqual({ added: 0, removed: 0 });
  const between = (end: string, count: number) => `${end}\n${many(count)}\n${end}`;
  expect(diffSummary(diffLines(many(9000), `${many(9000)}\nmore`))).toEqual({ added: 1, removed: 0 });
  // With its two ends, the first text has 2003 lines and the second 2002. As the ends differ, all
  // lines count as replaced, even the "x" lines that both have.
  expect(diffSummary(diffLines(between("a", 2001), between("b", 2000)))).toEqual({ added: 2002, removed: 2003 });
});

test.each([
  [200, {}, "accepted"],
  [404, {}, "gone"],
  [409, { error: "It has CHANGED since then" }, "stale"],
  [409, { error: "done" }, "decided-elsewhere"],
  [500, {}, "error"],
])("%i %j means %s", async (status, body, kind) => {
  const response = new Response(JSON.stringify(body), { status });
  expect(await interpretProposalDecision("accept", response)).toMatchObject({ kind });
});

test("a decision that fails can be tried again; after it the next proposal comes", async () => {
  const proposal = (id: string) => ({ id, status: "pending", proposed_system_prompt: `Prompt ${id}`, rationale: id });
  let isDown = true;
  // The list offers "one" on every load, even after it was accepted. `isDown` is read at each
  // call, so one stub serves both tries.
  vi.stubGlobal("fetch", async (_url: unknown, init?: RequestInit) =>
    init?.method === "POST"
      ? new Response("", { status: isDown ? 500 : 200 })
      : new Response(JSON.stringify({ proposals: [proposal("one"), proposal("two")] })),
  );
  const onApplied = vi.fn();
  render(<InstructionProposalCard agent="almanac" onApplied={onApplied} />);
  await userEvent.click(await screen.findByText("Accept"));
  await screen.findByText("Could not accept: HTTP 500");
  isDown = false;
  await userEvent.click(screen.getByText("Accept"));
  await screen.findByText("Why: two");
  expect(screen.getByText("Applied the new instructions.")).toBeTruthy();
  expect(onApplied).toHaveBeenCalledOnce();
});
