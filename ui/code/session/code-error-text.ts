/**
 * Turns the failure codes of a code session into sentences that a person can read. The session
 * reducer looks a code up here when a start, a prompt or an answer fails, and puts the sentence
 * into the session's state. A code that is null, undefined or not in the table gives one general
 * sentence, so a lookup never comes back empty.
 */
const NO_SESSION_FOLDER = "That folder cannot be used for a session. Choose a project folder instead.";

/**
 * The controller fills in "session-error" by itself when a call to the host rejects, so that entry
 * has to stay.
 */
const TEXTS = new Map([
  ["disabled", "The code workspace is turned off on this machine."],
  ["forbidden", "This window cannot use the code workspace."],
  ["claude-not-installed", "Claude Code was not found on this computer. Install it, then try again."],
  ["claude-needs-login", 'Claude Code is not signed in. Run "claude" in a terminal and sign in, then try again.'],
  ["sdk-unavailable", "The Claude Code session component could not be loaded. Restart QOR and try again."],
  ["session-active", "A session is already running for this folder."],
  ["too-many-sessions", "Too many code sessions are running. End one and try again."],
  ["session-error", "The session failed to start. Try again."],
  ["unknown-session", "That session has already ended."],
  ["unknown-request", "That approval is no longer pending."],
  ["unknown-root", "The bound folder is no longer registered. Choose it again."],
  ["not-confirmed", "Not changed: the confirmation was declined."],
  ["bad-request", "That request was not valid. Check the prompt and try again."],
  ["root-missing", "The bound folder is missing or unreachable. Choose it again."],
  ["root-changed", "The bound folder moved. Choose it again."],
  ["root-protected", NO_SESSION_FOLDER],
  ["root-contains-home", NO_SESSION_FOLDER],
  ["root-is-drive-root", NO_SESSION_FOLDER],
  ["root-unc", NO_SESSION_FOLDER],
]);

/** Says why something failed that a session needs. What only looks into the folder has words of its own. */
export const codeErrorText = (code: string | null | undefined): string =>
  TEXTS.get(code ?? "") ?? "Something went wrong with the code session.";
