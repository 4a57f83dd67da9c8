/*
 * Checks that a member's reaction reaches the realtime connection, while a reader's is answered
 * with a toast and not sent.
 */
import { renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import type { ChannelRealtime } from "../realtime";
import { type MessageHandlerOptions, useMessageHandlers } from "./use-message-handlers";

it.each([true, false])("a reaction is sent or refused in words (member: %s)", (isMember) => {
  const react: ChannelRealtime["react"] = vi.fn();
  const showToast: MessageHandlerOptions["showToast"] = vi.fn();
  // The cast lets the test leave out the options that a reaction doesn't touch.
  const options = { slug: "lab", isMember, isNew: true, showToast, realtime: { react } } as MessageHandlerOptions;
  const { result } = renderHook(() => useMessageHandlers(options));
  result.current.handlers.onReact?.("m1", "👍");
  expect(react).toHaveBeenCalledTimes(isMember ? 1 : 0);
  expect(showToast).toHaveBeenCalledTimes(isMember ? 0 : 1);
});
