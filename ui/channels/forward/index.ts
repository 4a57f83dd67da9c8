export * from "./forward-destinations";
export { ForwardMessageDialog, type ForwardMessageDialogProps } from "./forward-message-dialog";
export * from "./forwarded-text";
export { SaveToListDialog, type SaveToListDialogProps } from "./save-to-list-dialog";
