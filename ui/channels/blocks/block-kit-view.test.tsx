/*
 * Renders blocks as a reader would meet them and checks markup, links, buttons and charts. Raw
 * blocks pass through the real parser first, so a case fails when either the parsing or the
 * drawing changes. What a click does is seen through a mocked task opener and the clipboard.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { BlockKitView } from "./block-kit-view";
import { parseBlockKit } from "./parse-block-kit";

/**
 * When the parser gives null nothing is drawn, and the queries of the test then fail.
 */
function show(...blocks: object[]) {
  const onTaskOpen = vi.fn();
  const { container } = render(<BlockKitView blocks={parseBlockKit(blocks) ?? []} onTaskOpen={onTaskOpen} />);
  // The setup of user-event also puts a clipboard stub in place, from which the copy test reads.
  return { container, onTaskOpen, user: userEvent.setup() };
}

it("draws its small markup, and as plain text a link that must not open", () => {
  const { container } = show({
    type: "section",
    text: "*bold* `a*b*` <https://example.com/x|good> <javascript:alert(1)|bad> ~gone~ 2 * 3",
  });
  expect(screen.getByText("bold").tagName).toBe("STRONG");
  // The back quote comes before the stars inside it, so the code match takes them and no bold
  // appears.
  expect(screen.getByText("a*b*").tagName).toBe("CODE");
  expect(screen.getByText("gone").tagName).toBe("S");
  expect(screen.getAllByRole("link").map((link) => link.getAttribute("href"))).toEqual(["https://example.com/x"]);
  // The refused link leaves its label "bad", and the lone star in "2 * 3" stays because it has no
  // partner.
  expect(container.textContent).toBe("bold a*b* good bad gone 2 * 3");
});

it("draws so many links of a text, and the rest as it was written", () => {
  show({ type: "section", text: "<https://example.com/x|one> ".repeat(100) });
  // Only marked parts count towards the limit of 50; the spaces between the links do not.
  expect(screen.getAllByRole("link")).toHaveLength(50);
  expect(screen.getByText(/<https:..example.com.x.one>/)).toBeTruthy();
});

it("opens a link to a task here, and copies a value", async () => {
  const { onTaskOpen, user } = show({
    type: "actions",
    elements: [
      { type: "button", text: "Task", url: "https://boards.example/?task=0a1b2c3d4e" },
      { type: "button", text: "Both", url: "https://example.com", action: "copy", value: "x" },
      { type: "button", text: "Branch", action: "copy", value: "fix/482" },
    ],
  });
  await user.click(screen.getByRole("button", { name: "Task" }));
  expect(onTaskOpen).toHaveBeenCalledWith("0a1b2c3d4e");
  // An address wins over a copy action, so this one is a link and not a button.
  expect(screen.getByRole("link", { name: "Both" })).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Branch" }));
  expect(await navigator.clipboard.readText()).toBe("fix/482");
  expect(await screen.findByRole("button", { name: "Copied" })).toBeTruthy();
});

it("names a chart by what it shows and draws as many bars as it has points", async () => {
  const points = [1, 2, 3].map((y) => ({ x: `day ${y}`, y }));
  const series = ["Sent", "Missed"].map((label) => ({ label, points }));
  show({ type: "chart", kind: "bar", title: "Alerts", series });
  // The name counts points and not categories: 2 series of 3 points give 6, and as many bars,
  // although both series share their days.
  const drawing = await screen.findByRole("img", { name: "Bar chart: Alerts — 2 series, 6 points" });
  expect(drawing.querySelectorAll(".recharts-bar-rectangle")).toHaveLength(6);
});
