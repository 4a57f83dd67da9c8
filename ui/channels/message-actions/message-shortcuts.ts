import type { MessageAction } from "./message-row-actions";

/** On a focused row each of these letters alone does the same as the menu's item. */
export const MESSAGE_SHORTCUT_KEYS: Readonly<Record<string, MessageAction>> = {
  r: "addReaction",
  t: "reply",
  f: "forward",
  a: "save",
  u: "markUnread",
  l: "copyLink",
};

type KeyPress = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

export function messageShortcutAction({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): MessageAction | null {
  if (ctrlKey || metaKey || altKey || shiftKey) return null;
  return MESSAGE_SHORTCUT_KEYS[key.toLowerCase()] ?? null;
}

export const shortcutHint = (action: MessageAction): string | undefined =>
  Object.entries(MESSAGE_SHORTCUT_KEYS)
    .find(([, name]) => name === action)?.[0]
    .toUpperCase();
