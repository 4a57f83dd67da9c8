import { isPaneEscape } from "@core";
import { useCallback, useEffect, useMemo, useState } from "react";
import type { JumpRequest } from "../list";
import type { ChannelMessage } from "../record";
import type { SidePaneEntry } from "./side-pane";

export interface SidePaneStack {
  stack: readonly SidePaneEntry[];
  top: SidePaneEntry | undefined;
  open: (pane: SidePaneEntry) => void;
  /** Without a kind, the top pane. */
  close: (kind?: SidePaneEntry["kind"]) => void;
  toggle: (pane: SidePaneEntry) => void;
  /** The root of the open thread. */
  thread: ChannelMessage | undefined;
  /** The reply that was jumped to in it. */
  reply: JumpRequest | null | undefined;
  has: (kind: SidePaneEntry["kind"]) => boolean;
}

const NONE: readonly SidePaneEntry[] = [];

/** Which side panes are open: one at a time, or (not `single`) one of each kind with the latest on top. */
export function useSidePaneStack(single: boolean): SidePaneStack {
  const [stack, setStack] = useState(NONE);

  const close = useCallback((kind?: SidePaneEntry["kind"]) => {
    setStack((panes) => (kind ? panes.filter((pane) => pane.kind !== kind) : panes.slice(0, -1)));
  }, []);
  const open = useCallback(
    (opened: SidePaneEntry) => {
      setStack((panes) => [...(single ? [] : panes.filter((pane) => pane.kind !== opened.kind)), opened]);
    },
    [single],
  );

  const isOpen = stack.length > 0;
  useEffect(() => {
    if (!single || !isOpen) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (isPaneEscape(event) && !document.querySelector('[role="menu"], [role="dialog"]')) close();
    };
    document.addEventListener("keydown", onKeyDown);
    return () => document.removeEventListener("keydown", onKeyDown);
  }, [single, isOpen, close]);

  return useMemo(() => {
    const has = (kind: SidePaneEntry["kind"]) => stack.some((pane) => pane.kind === kind);
    const thread = stack.find((pane) => pane.kind === "thread");
    const toggle = (pane: SidePaneEntry) => (has(pane.kind) ? close(pane.kind) : open(pane));
    return { stack, top: stack.at(-1), open, close, toggle, thread: thread?.parent, reply: thread?.reply, has };
  }, [stack, open, close]);
}
