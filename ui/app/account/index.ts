export { ClaudeCodeAccessDialog, type ClaudeCodeAccessDialogProps } from "./claude-code-access-dialog";
export { SetPasswordDialog, type SetPasswordDialogProps } from "./set-password-dialog";
