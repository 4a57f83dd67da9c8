/*
 * Passes a frame to the one screen callback that fits its type, and does nothing for other types
 * or when the screen has not supplied that callback. Six list frames share a table from type to
 * callback name, and the rest are matched one by one because each hands over different fields. No
 * state is kept between calls.
 */
import type { ChannelListFrame, ChannelLiveFrame } from "./channel-frames";

/** `own` is true for a change that the signed-in user made. */
export interface ChannelCallbacks {
  onTaskCreated?(task: unknown, own: boolean): void;
  onTaskUpdated?(task: unknown, own: boolean): void;
  onMemoryUpdated?(entry: unknown, own: boolean): void;
  onConfigUpdated?(fileName: string, version: unknown, own: boolean): void;
  /** Something that only the tool's own list can tell. */
  onToolChanged?(tool: string): void;
  onActivity?(activity: unknown, own: boolean): void;
  onListItemCreated?(frame: ChannelListFrame, own: boolean): void;
  onListItemUpdated?(frame: ChannelListFrame, own: boolean): void;
  onListItemDeleted?(frame: ChannelListFrame, own: boolean): void;
  onListCreated?(frame: ChannelListFrame, own: boolean): void;
  onListUpdated?(frame: ChannelListFrame, own: boolean): void;
  onListDeleted?(frame: ChannelListFrame, own: boolean): void;
  onSearchResults?(query: string, results: unknown[], total: number): void;
  onDigestGenerated?(digest: unknown): void;
}

/**
 * `as const` keeps the names as literal types, so that `callBack` can index the callbacks with
 * them. The keys also serve `isListFrame`, so an entry added here is dispatched without another
 * branch.
 */
const LIST_CALLBACKS = {
  list_item_created: "onListItemCreated",
  list_item_updated: "onListItemUpdated",
  list_item_deleted: "onListItemDeleted",
  list_created: "onListCreated",
  list_updated: "onListUpdated",
  list_deleted: "onListDeleted",
} as const;

const isListFrame = (frame: ChannelLiveFrame): frame is ChannelListFrame => frame.type in LIST_CALLBACKS;

/** Hands on the frames that only report to the screen. */
export function callBack(callbacks: ChannelCallbacks, frame: ChannelLiveFrame, userId: string): void {
  // Frames without a `userId`, or with an empty one, count as somebody else's, even if the
  // `userId` passed in is empty too.
  const own = "userId" in frame && !!frame.userId && frame.userId === userId;
  if (frame.type === "task_created") callbacks.onTaskCreated?.(frame.task, own);
  else if (frame.type === "task_updated") callbacks.onTaskUpdated?.(frame.task, own);
  else if (frame.type === "memory_updated") callbacks.onMemoryUpdated?.(frame.entry, own);
  else if (frame.type === "config_updated") callbacks.onConfigUpdated?.(frame.fileName, frame.version, own);
  else if (frame.type === "tool_changed") callbacks.onToolChanged?.(frame.tool);
  else if (frame.type === "activity") callbacks.onActivity?.(frame.activity, own);
  else if (frame.type === "search_results") callbacks.onSearchResults?.(frame.query, frame.results, frame.total);
  else if (frame.type === "digest_generated") callbacks.onDigestGenerated?.(frame.digest);
  else if (isListFrame(frame)) callbacks[LIST_CALLBACKS[frame.type]]?.(frame, own);
}
