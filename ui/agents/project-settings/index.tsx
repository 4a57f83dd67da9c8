import { lazy, Suspense } from "react";
import type { ProjectSettingsModalProps } from "./project-settings-modal";

const LoadedModal = lazy(async () => ({ default: (await import("./project-settings-modal")).ProjectSettingsModal }));

/** The settings of a project. Their code comes when they first open. */
export const ProjectSettingsModal = (props: ProjectSettingsModalProps) => (
  <Suspense>
    <LoadedModal {...props} />
  </Suspense>
);

export type { ProjectSettingsModalProps } from "./project-settings-modal";
