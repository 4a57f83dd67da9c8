import { notifyProjectSaved } from "@core";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { ProjectSettingsModal } from "../../../agents";

const opened = createStore<{ projectId: string | null }>(() => ({ projectId: null }));

export const openProjectSettings = (projectId: string): void => opened.setState({ projectId });

const close = () => opened.setState({ projectId: null });

/** Shows the settings of the project that was asked for, in either look. */
export function ProjectSettings() {
  const { projectId } = useStore(opened);
  return projectId && <ProjectSettingsModal projectId={projectId} onClose={close} onUpdated={notifyProjectSaved} />;
}
