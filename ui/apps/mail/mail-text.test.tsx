import { render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { MailText } from "./mail-text";

it("lays out a long letter part by part, keeps its words and links its addresses", () => {
  const line = "Это наш API для Station 22, siehe https://field.example/22. ";
  const { container } = render(<MailText text={line.repeat(400)} />);
  expect(container.textContent).toBe(line.repeat(400));
  expect(screen.getAllByRole("link")).toHaveLength(400);
  const parts = [...container.querySelectorAll(".written-part")].map(({ textContent }) => textContent?.length ?? 0);
  expect(Math.max(...parts)).toBeLessThanOrEqual(1000);
  expect(parts.length).toBeGreaterThan(20);
});
