/*
 * Checks colourCode against Shiki's own result for the same code, and checks that input which is
 * slow to read is given up early.
 */
import { workedMs } from "@shared/worked-ms";
import { expect, it, onTestFinished, vi } from "vitest";
import { loadCodeHighlighter, loadGrammar } from "./code-highlighter";
import { colourCode } from "./colour-code";

/**
 * Its controller is never kept, so nothing can abort these calls.
 */
const { signal } = new AbortController();

it("colours long code part by part as it would at once, and lets the page answer in between", async () => {
  // Lines that take half a second stay plain, and on a busy machine any may.
  vi.useFakeTimers({ toFake: ["Date"] });
  // Runs after a failed expectation too, so the faked Date can't leak into the next test.
  onTestFinished(() => void vi.useRealTimers());
  // The template string spans 400 lines that look like statements. A reader that forgot its state
  // between parts would colour them as code.
  const code = `const letter = \`\n${"if (frost) return 2;\n".repeat(400)}\`;\nconst end = 1;\n`;
  const highlighter = await loadCodeHighlighter();
  const lang = await loadGrammar(highlighter, "ts");
  const themes = { light: "github-light", dark: "github-dark" };
  const { tokens } = highlighter.codeToTokens(code, { lang, themes, defaultColor: false });

  let answers = 0;
  const page = setInterval(() => answers++);
  const coloured = await colourCode(code, "ts", signal);
  clearInterval(page);
  expect(answers).toBeGreaterThan(1);
  const words = (lines: typeof coloured) =>
    lines?.map((line) => line.map(({ content, htmlStyle }) => [content, htmlStyle]));
  expect(words(coloured)).toEqual(words(tokens));
});

// The limit of two seconds is shorter than the five that colourCode waits for an answer, so
// running out of patience wouldn't pass.
it.each(["~", "`"])("leaves code plain in which a run of %s would hold up the page", async (sign) => {
  const start = workedMs();
  expect(await colourCode(`a.${sign.repeat(900)}\n\n`.repeat(3), "markdown", signal)).toBeNull();
  expect(workedMs() - start).toBeLessThan(2000);
});
