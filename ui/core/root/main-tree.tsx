import { HashRouter } from "react-router";
import { TaskRoomNoticeToast } from "../../channels";
import { ArtifactViewerHost } from "../artifact-viewer";
import { ErrorBoundary } from "../gate";
import { ToastHost } from "../look";
import { CommandPalette } from "../search";
import { NavigationBridge } from "./navigation-bridge";
import { AppRoutes } from "./routes";
import { StartupGate } from "./startup-gate";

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
