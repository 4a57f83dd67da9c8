import { act, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ChannelMarkdown } from "./channel-markdown";

const watched = new Map<Element, (isIntersecting: boolean) => void>();

beforeEach(() => {
  watched.clear();
  const Sight = class {
    constructor(private readonly tell: (seen: { isIntersecting: boolean }[]) => void) {}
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
  const last = [...watched].find(([place]) => place.textContent?.includes("## Chapter 30"));
  await act(async () => last?.[1](true));
  expect(heading("Chapter 30")).not.toBeNull();
  expect(heading("Chapter 20")).toBeNull();
});

it("counts the texts between the cards of one message together", () => {
  const card = '[block:alert title="Frost" message="Tonight"][/block]\n\n';
  render(<ChannelMarkdown content={longText.replaceAll("## Chapter", `${card}## Chapter`)} />);
  expect(heading("Chapter 2")).not.toBeNull();
  expect(heading("Chapter 30")).toBeNull();
});
