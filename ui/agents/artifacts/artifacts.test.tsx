/*
 * Checks how artifacts are read out of message text, how links, file names and sizes are formed,
 * and when CodeBlock offers its code as an artifact. The parser gets the largest share: what it
 * takes, what it leaves in the text, its limits, and its speed on very long input.
 */
import { workedMs } from "@shared/worked-ms";
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { artifactFileName, formatArtifactSize } from "./artifact-files";
import { parseArtifactLink } from "./artifact-record";
import { CodeBlock } from "./code-block";
import { parseArtifacts } from "./parse-artifacts";

const element = (attributes: string, body = "x") => `<antArtifact ${attributes}>${body}</antArtifact>`;

// Only the named fields are compared. The rows show that a ">" inside quotes doesn't end the tag,
// that the last of two equal attributes wins, that a title is cut to 200 characters, and that a
// title in single quotes or without its closing quote falls back to "Artifact".
it.each([
  ['identifier="a" type="application/x-react-html" title="T"', { id: "a", type: "react", title: "T" }],
  ['type="text/html" title="Latency > 200 ms"', { type: "html", title: "Latency > 200 ms" }],
  ['title="one" title="two" language="py"', { type: "code", title: "two", language: "py" }],
  [`title="${"t".repeat(300)}"`, { title: "t".repeat(200) }],
  ["title='single'", { title: "Artifact" }],
  ['title="never closed', { title: "Artifact", content: "x" }],
])("reads the artifact of %j", (attributes, artifact) => {
  const { content, artifacts } = parseArtifacts(`a ${element(attributes)} b`);
  expect(artifacts).toMatchObject([artifact]);
  // The marker stands on a line of its own and carries the id of the artifact it replaces.
  expect(content).toBe(`a \n[artifact:${artifacts[0]?.id}]\n b`);
});

// In the second row four tildes open the fence, so the three inside it don't close it.
it.each([
  ["in fenced code", `\`\`\`\n${element("a")}\n\`\`\``],
  ["in code that never ends", `~~~~\n~~~\n${element("a")}`],
  ["without a blank", "<antArtifact>x</antArtifact>"],
  ["without an end", "<antArtifact title>"],
])("leaves an element %s", (_, text) => expect(parseArtifacts(text)).toEqual({ content: text, artifacts: [] }));

// The fence and the opening tag within the first body are plain content. The fence after it is a
// real one, so "b" stays in the text and "c" is taken again.
it("takes an element whole, with the fences and tags in it", () => {
  const body = "```js\n<antArtifact a>\n```";
  const { content, artifacts } = parseArtifacts(
    `${element("a", body)}\n\`\`\`\n${element("b")}\n\`\`\`\n${element("c")}`,
  );
  expect(artifacts.map((artifact) => artifact.content)).toEqual([body, "x"]);
  expect(content).toContain(element("b"));
});

// There are 21 elements here, one long and twenty short, so the last one stays in the text as it
// was written.
it("takes twenty artifacts, and so much of each", () => {
  const { content, artifacts } = parseArtifacts(element("a", "x".repeat(300_000)) + element("b").repeat(20));
  expect(artifacts).toHaveLength(20);
  expect(artifacts[0]?.content).toHaveLength(256_000);
  expect(content).toContain(element("b"));
});

// Each text is nearly two million characters long. A parser that searched to the end again from
// every opening would need quadratic time and miss the limit.
it.each([
  ["openings", "<antArtifact ".repeat(153_000)],
  ["openings before one end", `${"<antArtifact ".repeat(150_000)}</antArtifact>`],
  ["ends", `<antArtifact ${"</antArtifact>".repeat(140_000)}`],
  ["quotes", `<antArtifact ${'a="" '.repeat(390_000)}></antArtifact>`],
  ["letters", `<antArtifact ${"a".repeat(1_900_000)}></antArtifact>`],
])("reads endless %s without freezing", (_, text) => {
  const start = workedMs();
  parseArtifacts(text);
  expect(workedMs() - start).toBeLessThan(5000);
});

// An id has 4 to 64 characters, so the rows with 3 and 65 are refused. Blanks around the link are
// dropped.
it.each([
  ["artifact:abcd", "abcd"],
  [" artifact:a_-9 ", "a_-9"],
  ["artifact:abc", null],
  ["artifact:a/bcd", null],
  [`artifact:${"a".repeat(65)}`, null],
])("takes %j for the artifact %j", (href, id) => expect(parseArtifactLink(href)).toBe(id));

// "report.PDF" keeps its ending because the comparison ignores case. Slashes turn into
// underscores, but the NUL vanishes without a trace.
it.each([
  ["", "markdown", "artifact.md"],
  ["a/b:c", "text", "a_b_c.txt"],
  ["report.PDF", "pdf", "report.PDF"],
  ["x", "other", "x.bin"],
  ["..\\..\\\0run", "html", ".._.._run.html"],
])("saves %j of kind %s as %s", (title, kind, name) => expect(artifactFileName(title, kind)).toBe(name));

it("writes sizes", () => {
  expect([-1, 1023, 1536, 1_048_576].map(formatArtifactSize)).toEqual(["", "1023 B", "1.5 KB", "1.0 MB"]);
});

// Eighteen repeats end in a break and so count as 19 lines, one too few; nineteen make the 20 that
// are needed. A null title means that no button is there to click.
it.each([
  ["html", "<!DOCTYPE html>", "HTML Document"],
  ["xml", "<svg></svg>", "SVG Image"],
  ["python", "x\n".repeat(18), null],
  ["python", "x\n".repeat(19), "python code"],
  [undefined, "x\n".repeat(19), "Code"],
])("offers %s code as an artifact where it is worth it", (language, code, title) => {
  const onOpenArtifact = vi.fn();
  render(<CodeBlock code={code} language={language} onOpenArtifact={onOpenArtifact} />);
  const open = screen.queryByRole("button", { name: "Open in panel" });
  if (open) fireEvent.click(open);
  expect(onOpenArtifact.mock.calls.map(([artifact]) => artifact.title)).toEqual(title ? [title] : []);
});
