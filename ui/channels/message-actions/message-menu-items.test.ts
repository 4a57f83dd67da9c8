/*
 * Checks which items a message's menu holds, how they are grouped, and which keys stand for an
 * action. Each menu case changes a few fields of one complete state and compares the result as
 * compact text, so order, letters, separators and disabled items are checked together.
 */
import { expect, it } from "vitest";
import { type MessageMenuState, messageMenuItems } from "./message-menu-items";
import type { MessageRowActions } from "./message-row-actions";
import { messageShortcutAction } from "./message-shortcuts";

const run = () => {};
/**
 * automateEvent is absent, which is why no expected menu contains "automate".
 */
const actions: MessageRowActions = {
  addReaction: run,
  reply: run,
  forward: run,
  save: run,
  markUnread: run,
  copyLink: run,
  copyText: run,
  pin: run,
  edit: run,
  saveToList: run,
  createTask: run,
  createTaskRoom: run,
  remove: run,
};
const state: MessageMenuState = {
  isSaved: false,
  pinLabel: "Pin message",
  canCopyLink: true,
  canEdit: true,
  canDelete: true,
  isOwnDelete: true,
  canCreateTask: true,
  actions,
};

/** The menu as text: "|" before an item that begins a group, its letter, and "-" for one that is disabled. */
const drawn = (changes: Partial<MessageMenuState>) =>
  messageMenuItems({ ...state, ...changes }).map(
    ({ key, separatorBefore, hint = "", disabled }) =>
      `${separatorBefore ? "| " : ""}${key}${hint}${disabled ? "-" : ""}`,
  );

it("offers all that can be done, in groups", () => {
  expect(drawn({}).join(" ")).toBe(
    "reactR replyT forwardF saveA | unreadU | linkL text | pin edit list task task-room | delete",
  );
});

it("leaves out what does not apply, without a line at the end", () => {
  // The keys are present but undefined, and override the real actions when spread; the menu must
  // treat that like a missing action.
  const none = { reply: undefined, markUnread: undefined };
  expect(drawn({ canEdit: false, canDelete: false, canCreateTask: false, actions: { ...actions, ...none } })).toEqual([
    "reactR",
    "forwardF",
    "saveA",
    "| linkL",
    "text",
    "| pin",
    "list",
  ]);
});

// "pin-" is a disabled item without a letter, and "reactR-" a disabled one with the letter R.
// Forward, text and delete stay enabled, as they do not need the id.
it("disables for an unsent message whatever would send its id", () => {
  const unread = { ...actions, markUnread: undefined };
  expect(drawn({ canCopyLink: false, canEdit: false, actions: unread }).join(" ")).toBe(
    "reactR- replyT- forwardF saveA- | linkL- text | pin- list- task- task-room- | delete",
  );
});

it.each([
  ["r", {}, "addReaction"],
  ["R", {}, "addReaction"],
  ["R", { shiftKey: true }, null],
  ["r", { ctrlKey: true }, null],
  ["x", {}, null],
])("takes the key %s with %j for %s", (key, held, action) => {
  // The letter's case does not matter but a held Shift does, so a capital R without Shift, as Caps
  // Lock gives, still counts.
  expect(messageShortcutAction(new KeyboardEvent("keydown", { key, ...held }))).toBe(action);
});
