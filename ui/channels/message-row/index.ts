export { AuthorAvatar, type AuthorAvatarProps } from "./author-avatar";
export { attachmentUrl } from "./message-attachments";
export { MessageRow } from "./message-row";
export type { MessageRowProps } from "./message-row-props";
export { SaidText, type SaidTextProps } from "./said-text";
