/*
 * Checks that the bell can take the keyboard's focus while a request is pending. A button with the
 * disabled attribute could not, so the header has to mark it busy instead.
 */
import { render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { ThreadHeader } from "./thread-header";

it("keeps the keyboard on its bell while the engine is asked", () => {
  const header = (pending: boolean) => (
    <ThreadHeader
      follow={{ following: false, pending, error: null, toggle: () => {} }}
      canCopyLink
      linkCopied={false}
      onCopyLink={() => {}}
    />
  );
  const { rerender } = render(header(false));
  const bell = screen.getByRole("button", { name: "Follow thread" });
  rerender(header(true));
  bell.focus();
  expect(document.activeElement).toBe(bell);
});
