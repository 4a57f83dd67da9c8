import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";

/** The page after a crash: only what was stored is there. */
async function openPage() {
  vi.resetModules();
  const { useKeptText } = await import("./kept-text");
  return (purpose: string) => renderHook(() => useKeptText(purpose)).result;
}

it("has a half written text again after a crash, as long as it is not ended", async () => {
  const text = await openPage();
  const [answer, letter] = [text("answer"), text("letter")];
  act(() => answer.current[1]("Two st"));
  act(() => letter.current[1]("Dear"));
  act(() => letter.current[1](""));
  const again = await openPage();
  expect([again("answer").current[0], again("letter").current[0]]).toEqual(["Two st", ""]);
});
