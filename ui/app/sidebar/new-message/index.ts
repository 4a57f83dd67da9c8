export { NewDirectMessageDialog, type NewDirectMessageDialogProps } from "./new-direct-message-dialog";
