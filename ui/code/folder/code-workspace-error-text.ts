/**
 * Turns the code of a failed folder request into a sentence for the user by a lookup in a fixed
 * table. A code that is null, undefined or not listed gets one general sentence, so a caller can
 * hand over a missing answer as it is.
 */
const NO_PROJECT_FOLDER = "That folder cannot be opened here. Choose a project folder instead.";

/**
 * Four codes share one text, as the user's way out is the same: another folder.
 */
const TEXTS = new Map([
  ["disabled", "The code workspace is turned off on this machine."],
  ["root-missing", "The bound folder is missing or unreachable. Choose it again."],
  ["root-changed", "The bound folder moved. Choose it again."],
  ["root-protected", NO_PROJECT_FOLDER],
  ["root-contains-home", NO_PROJECT_FOLDER],
  ["root-is-drive-root", NO_PROJECT_FOLDER],
  ["root-unc", NO_PROJECT_FOLDER],
  ["denied", "That item is hidden because it may hold secrets."],
  ["outside-root", "That item points outside the project folder."],
  ["vscode-not-found", "VS Code was not found on this machine."],
  ["launch-failed", "Could not start the program. Is it installed?"],
  ["unsupported", "This action is not available on this platform."],
  ["forbidden", "This window cannot use the code workspace."],
]);

/** Says why a request of the local code workspace failed. */
export const codeWorkspaceErrorText = (code: string | null | undefined): string =>
  TEXTS.get(code ?? "") ?? "Something went wrong reading the folder.";
