import { WaitsMark } from "@core";

/** On a channel or project whose folder has a coding session that waits for the user. */
export const NeedsYouMark = () => <WaitsMark label="A Claude Code session needs you" />;
