/*
 * Renders letters far longer than one part and checks where MailText cuts them: not through an
 * address, and not into needlessly small pieces.
 */
import { render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { MailText } from "./mail-text";

it("lays out a long letter part by part, keeps its words and links its addresses", () => {
  const address = `https://field.example/${"22".repeat(600)}`;
  const line = `Это наш API для Station 22, siehe ${address}. `;
  const { container } = render(<MailText text={line.repeat(400)} />);
  expect(container.textContent).toBe(line.repeat(400));
  const links = screen.getAllByRole("link").map(({ textContent }) => textContent);
  expect(links).toEqual(Array(400).fill(address));
  const parts = [...container.querySelectorAll(".written-part")].map(({ textContent }) => textContent?.length ?? 0);
  // One line has 1,258 characters, so 400 of them make 503,200, which takes at least 126 parts of
  // up to 4,000.
  expect(Math.max(...parts)).toBeLessThanOrEqual(4000);
  expect(parts.length).toBeGreaterThan(20);
});

it("has no short line of its own for a word within a long text without blanks", () => {
  const { container } = render(
    <MailText text={"我们的API已经准备好了，请在2027年1月之前检查Station22。".repeat(400)} />,
  );
  const parts = [...container.querySelectorAll(".written-part")].map(({ textContent }) => textContent.length);
  // The last part is excused, since it holds whatever is left.
  expect(parts.slice(0, -1).filter((length) => length < 1000)).toEqual([]);
});
