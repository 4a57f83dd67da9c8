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
  expect(Math.max(...parts)).toBeLessThanOrEqual(4000);
  expect(parts.length).toBeGreaterThan(20);
});
