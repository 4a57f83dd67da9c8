/*
 * Checks the exact text that the permission preview puts on the page, and the helpers that escape,
 * clamp and count down. Payloads go through readPermissionPayload first, so reading and drawing
 * are tested together.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { readPermissionPayload } from "../session/permission-payload";
import type { CodePermissionKind } from "../session/session-state";
import { CodePermissionPreview } from "./code-permission-preview";
import { escapeInvisibleChars, formatCountdown } from "./shown-text";

/**
 * Each case holds the kind, the raw payload and the text of the whole preview. textContent joins
 * elements without a space, which is why captions and code run together.
 */
const CASES: [CodePermissionKind, Record<string, unknown>, string][] = [
  ["write", { path: "a", content: "", bytes: 0 }, "New file content (0 bytes)(empty)"],
  ["edit", { path: "a", oldString: "", newString: "one\ntwo", replaceAll: true }, "Replaces every match-+ one\n+ two"],
  [
    "edit",
    {
      edits: [
        { oldString: "a", newString: "b", replaceAll: false },
        { oldString: "c", newString: "", replaceAll: true },
      ],
    },
    "Change 1 of 2- a+ bChange 2 of 2 (replaces every match)- c+",
  ],
  ["edit", { newSource: "", editMode: "delete", cellId: "a4" }, "Notebook delete (cell a4)(empty)"],
  ["other", { tool: "Fetch", preview: "{}" }, "Input{}"],
  ["bash", { command: "ls", description: "Look", background: true }, "LookExact command (runs in the background)ls"],
];

it.each(CASES)("shows all that a call of the kind %s would do: %j", (kind, payload, text) => {
  const { container } = render(<CodePermissionPreview kind={kind} payload={readPermissionPayload(payload)} />);
  expect(container.textContent).toBe(text);
});

it("shows the beginning of a long text, and the rest on request", async () => {
  const content = Array.from({ length: 25 }, (_, line) => `line ${line}`).join("\n");
  render(<CodePermissionPreview kind="write" payload={readPermissionPayload({ content, bytes: 9 })} />);
  expect(screen.queryByText(/line 24/)).toBeNull();
  await userEvent.click(screen.getByRole("button", { name: "Show more (1 more line)" }));
  expect(screen.getByText(/line 24/)).toBeTruthy();
});

it("lets nothing hide in a text", () => {
  // The pair \r\n and the tab survive, while a lone \r is escaped.
  expect(escapeInvisibleChars("a\x1b[2J\r\nb\rc\td\uFEFF")).toBe("a\\u001b[2J\r\nb\\u000dc\td\\ufeff");
  // The tag character takes two UTF-16 units, so it is spelled out as two escapes.
  expect(escapeInvisibleChars("a\u3164 = \u{e0041}b")).toBe("a\\u3164 = \\udb40\\udc41b");
  expect(escapeInvisibleChars(null)).toBe("");
  // Thirty marks may pile up on a letter; of 32, the last two are escaped.
  expect(escapeInvisibleChars(`e${"\u0301".repeat(32)}`)).toBe(`e${"\u0301".repeat(30)}\\u0301\\u0301`);
  // Part seconds round up, so 6001 ms reads 0:07, and negative time is held at 0:00.
  expect([299_000, 6_001, -5].map(formatCountdown)).toEqual(["4:59", "0:07", "0:00"]);
});
