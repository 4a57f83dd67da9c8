import { createContext, useContext } from "react";

export interface WorkspaceFrames {
  /** The step that the computer shows. */
  activeFrameId: string | null;
  openFrame: (id: string) => void;
}

/** There only in the orchestrator's own view. */
export const WorkspaceFramesContext = createContext<WorkspaceFrames | null>(null);

export const useWorkspaceFrames = (): WorkspaceFrames | null => useContext(WorkspaceFramesContext);
