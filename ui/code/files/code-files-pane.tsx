/*
 * Shows the files of a folder that the caller has already looked up, or the card that stands in
 * for it. Nothing is rendered when the state is "off".
 */
import type { CodeRootHandle } from "../folder/use-code-root";
import { CodeFiles } from "./code-files";
import { CodeFolderStateCard } from "./code-folder-state-card";
import { useBrowsing } from "./use-browsing";

/** The files of a project's or a channel's folder. */
export function CodeFilesPane({ projectId, root }: { projectId: string; root: CodeRootHandle }) {
  const { state } = root;
  // Called ahead of the returns, as a hook must be; null keeps it from listing anything until the
  // folder is ready.
  const browsing = useBrowsing(projectId, state.kind === "ready" ? state.rootId : null);
  if (state.kind === "off") return null;
  if (state.kind === "ready") return <CodeFiles browsing={browsing} label={state.label} />;
  return (
    <CodeFolderStateCard
      state={state.kind === "none" ? { kind: "no-binding" } : state.kind === "error" ? state : { kind: "loading" }}
      onPick={() => void root.pick()}
      onRetry={() => void root.reload()}
    />
  );
}
