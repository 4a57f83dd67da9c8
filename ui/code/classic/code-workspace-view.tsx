/*
 * Leads from a project to its folder: the bound folder with its files and session, or a card that
 * explains why there is none to show. The binding is read first, and its root id then drives the
 * browsing state. Both live in the outer component, so they outlast a switch between the views. A
 * failure of either one leads to the same card.
 */
import { Button, bridge } from "@core";
import { useState } from "react";
import { CodeFiles } from "../files/code-files";
import { CodeFolderStateCard } from "../files/code-folder-state-card";
import { type Browsing, ROOT_LISTING, useBrowsing } from "../files/use-browsing";
import { type CodeRootHandle, type CodeRootState, useCodeRoot } from "../folder/use-code-root";
import { getProjectCodeSessionController } from "../session/session-list";
import { CodeFolderBar } from "./code-folder-bar";
import { CodeSessionPanel } from "./code-session-panel";

/** The folder of a project in the classic look: its files, and a session that works in it. */
export function CodeWorkspaceView({ projectId }: { projectId: string }) {
  const root = useCodeRoot(projectId, true);
  const { state } = root;
  // Null as long as the folder is not ready, and then nothing is listed.
  const browsing = useBrowsing(projectId, state.kind === "ready" ? state.rootId : null);
  const first = browsing.dirs.get(ROOT_LISTING);
  // An error of the binding comes first, then one of the top listing. Errors in deeper folders do
  // not count here; the tree shows those in their place.
  const failure = state.kind === "error" ? state : first?.status === "error" ? first : null;
  // A top listing that is still loading does not hold this back: the tree has a note of its own
  // for that.
  if (state.kind === "ready" && !failure) {
    // Another root id mounts a new `BoundFolder`, which begins with the files and without a
    // notice.
    return <BoundFolder key={state.rootId} projectId={projectId} root={root} folder={state} browsing={browsing} />;
  }
  // The failure may come from the binding or from the listing, so both are read again. Without a
  // root id `loadDir` does nothing.
  const retry = () => {
    void root.reload();
    browsing.loadDir(ROOT_LISTING);
  };
  // Without a failure, "none" asks for a folder, and whatever other state gets this far is shown
  // as loading.
  return (
    <CodeFolderStateCard
      state={
        failure
          ? { kind: "error", message: failure.message }
          : { kind: state.kind === "none" ? "no-binding" : "loading" }
      }
      onPick={() => void root.pick()}
      onRetry={retry}
    />
  );
}

const VIEWS = [
  ["files", "Files"],
  ["session", "Session"],
] as const;

interface BoundFolderProps {
  projectId: string;
  root: CodeRootHandle;
  /**
   * Narrowed to the ready state, which has the root id and the label. The same object is also
   * handed to the session panel as the folder's flags.
   */
  folder: Extract<CodeRootState, { kind: "ready" }>;
  browsing: Browsing;
}

function BoundFolder({ projectId, root, folder, browsing }: BoundFolderProps) {
  // The views are treated differently. The session panel stays mounted and is only hidden, while
  // the files are unmounted; their open folders and chosen file survive because `browsing` belongs
  // to the parent.
  const [view, setView] = useState<"files" | "session">("files");
  const [notice, setNotice] = useState<string | null>(null);
  const pick = () => {
    // The notice is about the last attempt to open the folder elsewhere, so it is cleared before a
    // new folder is picked.
    setNotice(null);
    void root.pick();
  };
  return (
    <div className="code-workspace">
      <CodeFolderBar
        label={folder.label}
        notice={notice}
        onOpen={(target) => void root.openExternal(target).then(setNotice)}
        onPick={pick}
      />
      {/* biome-ignore lint/a11y/useSemanticElements: a field set has a look of its own */}
      <div className="code-views acts" role="group" aria-label="Code view">
        {VIEWS.map(([value, name]) => (
          <Button key={value} small aria-pressed={view === value} onClick={() => setView(value)}>
            {name}
          </Button>
        ))}
      </div>
      {/* Only hidden: what is half typed there stays. */}
      <div className="code-workspace-part" hidden={view !== "session"}>
        <CodeSessionPanel
          ctl={getProjectCodeSessionController(projectId, folder.rootId, bridge())}
          projectId={projectId}
          rootId={folder.rootId}
          label={folder.label}
          flags={folder}
          onFlagsChanged={() => void root.reload()}
        />
      </div>
      {view === "files" && (
        <div className="code-workspace-part">
          <CodeFiles browsing={browsing} label={folder.label} />
        </div>
      )}
    </div>
  );
}
