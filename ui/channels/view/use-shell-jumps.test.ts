import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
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

it("opens a thread also in a small window, where a jump closes the pane in the messages' place", () => {
  const { result } = renderHook(() => {
    const panes = useSidePaneStack(true);
    useShellJumps({
      slug: "general",
      request: { threadRootId: "root" },
      historyLoaded: true,
      findMessage: () => ROOT,
      openThread: (parent) => panes.open({ kind: "thread", parent }),
      jump: () => panes.close(),
    });
    return panes;
  });
  act(() => undefined);
  expect(result.current.thread).toBe(ROOT);
});
