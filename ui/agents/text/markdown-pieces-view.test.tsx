/*
 * Checks that long messages are drawn bit by bit: at once what the budget allows, the rest as
 * written until its place comes near. A fake IntersectionObserver files each observed element in
 * `watched` with its callback, so nothing comes near until a test calls that callback. Where
 * something has to come near, the test renders, picks its place out of the map, reports it as seen
 * inside `act`, and looks again. The map is emptied before each test, so that no place of an
 * earlier one is found.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ChannelMarkdown, FoldedMarkdown } from "./channel-markdown";
import { TypedText } from "./typed-text";

const watched = new Map<Element, (isIntersecting: boolean) => void>();

beforeEach(() => {
  watched.clear();
  const Sight = class {
    constructor(private readonly tell: (seen: { isIntersecting: boolean }[]) => void) {}
    /**
     * A browser also reports the first state of an element; this one stays silent until told.
     */
    observe = (place: Element) => watched.set(place, (isIntersecting) => this.tell([{ isIntersecting }]));
    disconnect = () => undefined;
  };
  vi.stubGlobal("IntersectionObserver", Sight);
});
afterEach(() => vi.unstubAllGlobals());

const chapter = (name: string) => `## ${name}\n\n${"- an **item** of the `list`\n".repeat(200)}\n`;
const longText = Array.from({ length: 30 }, (_, index) => chapter(`Chapter ${index + 1}`)).join("");
const heading = (name: string) => screen.queryByRole("heading", { name });

it("reads a long document part by part, as they come near", async () => {
  render(<ChannelMarkdown content={longText} />);
  expect(heading("Chapter 2")).not.toBeNull();
  expect(heading("Chapter 30")).toBeNull();
  // A drawn heading loses its `##`, so only a place that still shows the text as written can
  // match.
  const last = [...watched].find(([place]) => place.textContent?.includes("## Chapter 30"));
  await act(async () => last?.[1](true));
  expect(heading("Chapter 30")).not.toBeNull();
  expect(heading("Chapter 20")).toBeNull();
});

it("counts the texts between the cards of one message together", () => {
  const card = '[block:alert title="Frost" message="Tonight"][/block]\n\n';
  // Chapters 1 and 2 fit the budget together, so Chapter 30 would show too if each text between
  // cards had a budget of its own.
  render(<ChannelMarkdown content={longText.replaceAll("## Chapter", `${card}## Chapter`)} />);
  expect(heading("Chapter 2")).not.toBeNull();
  expect(heading("Chapter 30")).toBeNull();
});

it("draws of many blocks what shows, the rest as it comes near, and keeps what somebody has filled in", async () => {
  // Each form has 50 fields, one input and 49 selects, which makes 1,000 in all.
  const form = (name: string) => `[block:form][input placeholder="${name}"]${"[select ]".repeat(49)}[/block]\n`;
  const names = Array.from({ length: 20 }, (_, index) => `Station ${index + 1}`);
  const { container } = render(<FoldedMarkdown content={names.map(form).join("")} />);
  const fieldOf = (name: string) => container.querySelector(`[placeholder="${name}"]`);
  const drawn = () => names.filter(fieldOf);
  const toggle = () => fireEvent.click(screen.getByText(/^Show/));
  expect(drawn().length).toBeLessThan(10);
  toggle();
  expect(drawn().length).toBeGreaterThan(10);
  expect(drawn().length).toBeLessThan(18);
  const last = [...watched].find(([place]) => place.textContent?.includes("Station 20"));
  await act(async () => last?.[1](true));
  expect(fieldOf("Station 19")).toBeNull();

  // If the field were missing, the event would go to the container and the last check would fail.
  fireEvent.change(fieldOf("Station 20") ?? container, { target: { value: "frost" } });
  toggle();
  toggle();
  expect(fieldOf("Station 20")).toHaveProperty("value", "frost");
});

it("marks the names in typed words when they come near, however much stands above them", async () => {
  // A budget is 1, so with 2 already spent even this short text has to wait.
  render(
    <TypedText text="@Solder, look" spent={2}>
      <mark>@Solder</mark>, look
    </TypedText>,
  );
  expect(screen.queryByRole("mark")).toBeNull();
  await act(async () => [...watched.values()][0]?.(true));
  expect(screen.getByRole("mark").textContent).toBe("@Solder");
});

it("draws only some of very many short blocks of code", () => {
  const { container } = render(<ChannelMarkdown content={"```js\nlet a = 1;\n```\n\n".repeat(4000)} />);
  const blocks = container.querySelectorAll(".code-block").length;
  expect(blocks).toBeGreaterThan(50);
  expect(blocks).toBeLessThan(500);
});

it("colours the part of code that somebody looks at, and nothing before", async () => {
  // jsdom has no workers. For this one, each line is a word.
  const Reader = class {
    onmessage?: (answer: { data: object[][] }) => void;
    postMessage({ code }: { code: string }) {
      const data = code.split("\n").map((content) => [{ content, htmlStyle: { color: "red" } }]);
      // Answering in a microtask lets the caller set `onmessage` after it has posted, as with a
      // real worker.
      queueMicrotask(() => this.onmessage?.({ data }));
    }
  };
  vi.stubGlobal("Worker", Reader);
  const code = "let a = 1;\n".repeat(1000);
  const { container } = render(<ChannelMarkdown content={`\`\`\`js\n${code}\`\`\``} />);
  const block = container.querySelector("pre");
  const comesNear = (place: Element | null | undefined) => act(async () => place && watched.get(place)?.(true));
  await comesNear(block);
  const second = () => block?.querySelector("code > span:nth-child(2)");
  // The parts of the block are observed only after the block itself has come near, hence the order
  // and the wait.
  await waitFor(() => expect([...watched.keys()]).toContain(second()));
  expect(block?.querySelector("[style]")).toBeNull();
  const part = second();
  await comesNear(part);
  expect(part?.querySelector("[style]")).not.toBeNull();
  // Each line is one coloured word, so 1,000 would mean that all of the code was coloured.
  expect(block?.querySelectorAll("[style]").length).toBeLessThan(1000);
  expect(block?.textContent).toBe(code.trimEnd());
});
