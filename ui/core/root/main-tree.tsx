/*
 * Puts the main window together inside one router and one error boundary, so that every part can
 * use the routes and a failure while rendering any of them is caught here.
 */
import { HashRouter } from "react-router";
import { ArtifactViewerHost } from "../artifact-viewer";
import { ErrorBoundary } from "../gate";
import { latePart } from "../late-part";
import { ToastHost } from "../look";
import { CommandPalette } from "../search";
import { NavigationBridge } from "./navigation-bridge";
import { AppRoutes } from "./routes";
import { StartupGate } from "./startup-gate";

/**
 * The import runs apart from this module's own loading; `then` picks the one component out of the
 * module.
 */
const TaskRoomNoticeToast = latePart(() => import("./task-room-notice").then((module) => module.TaskRoomNoticeToast));

/** The main window. What stands before the gate does not wait for the session. */
export const MainTree = () => (
  <HashRouter>
    <ErrorBoundary>
      <NavigationBridge />
      <CommandPalette />
      <ArtifactViewerHost />
      <TaskRoomNoticeToast />
      <StartupGate>
        <AppRoutes />
      </StartupGate>
      <ToastHost />
    </ErrorBoundary>
  </HashRouter>
);
