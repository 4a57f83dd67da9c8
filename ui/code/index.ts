/*
 * Gathers what the shell takes from the code workspace. The folder calls, hooks and small parts
 * are exported directly, while the panes, the channel's chip and the classic page go through
 * latePart with a dynamic import. Exporting one of those directly would load its module together
 * with this one.
 */
import { latePart } from "@core";

/** What the shell shows of the folders of this computer and of Claude Code's sessions in them. */
export { announceCodeRootChanged, findCodeRoot, pickCodeRoot } from "./folder/code-root";
export { codeWorkspaceErrorText } from "./folder/code-workspace-error-text";
export { RepoChip } from "./folder/repo-chip";
export { type CodeRootHandle, useCodeRoot } from "./folder/use-code-root";
export { CodeSessionRow } from "./session/code-session-row";
export { addCodeSession, findCodeSession, removeCodeSession } from "./session/session-list";
export { useCodeSession, useProjectCodeSessions, useProjectsNeedingYou } from "./session/use-code-sessions";
export { askHostReadiness } from "./session/use-host-readiness";

/**
 * These modules export by name, so each loader picks its component out of the loaded module before
 * handing it on.
 */
export const CodeSessionPane = latePart(() =>
  import("./panes/code-session-pane").then((module) => module.CodeSessionPane),
);
export const CodeFilesPane = latePart(() => import("./files/code-files-pane").then((module) => module.CodeFilesPane));
export const ChannelCodePane = latePart(() =>
  import("./channel/channel-code-pane").then((module) => module.ChannelCodePane),
);
export const ChannelRepoChip = latePart(() =>
  import("./channel/channel-repo-chip").then((module) => module.ChannelRepoChip),
);
export const ClassicProjectPage = latePart(() =>
  import("./classic/classic-project-page").then((module) => module.ClassicProjectPage),
);
