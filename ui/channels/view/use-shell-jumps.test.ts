/*
 * Tests useShellJumps with a loaded history and a root that is always found: once with a real pane
 * stack for the order of its calls, once for the focus after a repeated request.
 */
import { renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { useStableCallback } from "../list";
import type { ChannelMessage } from "../record";
import { useSidePaneStack } from "../side-panes";
import { useShellJumps } from "./use-shell-jumps";

const ROOT: ChannelMessage = {
  id: "root",
  authorId: "u1",
  authorType: "user",
  authorName: "Ines",
  content: "Root",
  mentions: [],
  createdAt: "2026-03-02T08:00:00.000Z",
  parentId: null,
  replyCount: 1,
};

/**
 * Defined once, outside the hook: the effect depends on findMessage, and a new function on each
 * render would run it again each time.
 */
const findRoot = () => ROOT;

it("opens a thread also in a small window, where a jump closes the pane in the messages' place", () => {
  const { result } = renderHook(() => {
    const panes = useSidePaneStack(true);
    const openThread = useStableCallback((parent: ChannelMessage) => panes.open({ kind: "thread", parent }));
    // Closes the top pane as a jump does in a small window. The thread survives only if it is
    // opened after the jump.
    const jump = useStableCallback(() => panes.close());
    useShellJumps({
      slug: "general",
      request: { threadRootId: "root" },
      historyLoaded: true,
      findMessage: findRoot,
      openThread,
      jump,
    });
    return panes;
  });
  expect(result.current.thread).toBe(ROOT);
});

it("gives the keyboard to the message box of a channel that is opened again by a click", () => {
  document.body.innerHTML = '<a href="#/x">office</a><main><div class="composer"><textarea></textarea></div></main>';
  // Made once for the same reason, so that between the two renders only the token differs.
  const options = { slug: "office", historyLoaded: true, findMessage: findRoot, openThread: () => {}, jump: () => {} };
  const { rerender } = renderHook((token: number) => useShellJumps({ ...options, request: { token } }), {
    initialProps: 1,
  });
  const link = document.querySelector("a");
  link?.focus();
  // Any selector test on the link now answers false, whatever the DOM would say of a focus set by
  // script.
  vi.spyOn(link as Element, "matches").mockReturnValue(false);
  // Token 2 repeats the request. It names neither a thread nor a message, so no jump takes place
  // and only the focus moves.
  rerender(2);
  expect(document.activeElement?.tagName).toBe("TEXTAREA");
});
