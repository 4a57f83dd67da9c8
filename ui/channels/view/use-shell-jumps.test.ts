import { renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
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

const findRoot = () => ROOT;

it("opens a thread also in a small window, where a jump closes the pane in the messages' place", () => {
  const { result } = renderHook(() => {
    const panes = useSidePaneStack(true);
    const openThread = useStableCallback((parent: ChannelMessage) => panes.open({ kind: "thread", parent }));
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
