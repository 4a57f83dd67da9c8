export { AuthorAvatar, type AuthorAvatarProps } from "./author-avatar";
export { isLongText, LongText } from "./long-text";
export { attachmentUrl } from "./message-attachments";
export { MessageRow } from "./message-row";
export type { MessageRowProps } from "./message-row-props";
