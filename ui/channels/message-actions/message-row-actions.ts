/** What can be done with a message. An action that is absent is not offered. */
export interface MessageRowActions {
  addReaction: () => void;
  reply?: () => void;
  forward: () => void;
  save: () => void;
  markUnread?: () => void;
  copyLink: () => void;
  copyText: () => void;
  pin: () => void;
  edit: () => void;
  saveToList: () => void;
  createTask: () => void;
  createTaskRoom: () => void;
  automateEvent?: () => void;
  remove: () => void;
}

export type MessageAction = keyof MessageRowActions;

const WITHOUT_ID: ReadonlySet<MessageAction> = new Set(["forward", "copyText", "edit", "remove"]);

/** Until the engine has stored a message, nothing can be done that names it by its id. */
export const canRunAction = (action: MessageAction, isSent: boolean): boolean => isSent || WITHOUT_ID.has(action);

export function pinActionLabel(isPinned: boolean, hasBlocks: boolean): string {
  if (hasBlocks) return isPinned ? "Unpin from channel" : "Pin to channel";
  return isPinned ? "Unpin message" : "Pin message";
}
