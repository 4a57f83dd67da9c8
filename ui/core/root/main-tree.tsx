import { HashRouter } from "react-router";
import { ErrorBoundary } from "../gate";
import { ToastHost } from "../look";
import { NavigationBridge } from "./navigation-bridge";
import { AppRoutes } from "./routes";
import { StartupGate } from "./startup-gate";

/** The main window. What stands before the gate does not wait for the session. */
export const MainTree = () => (
  <HashRouter>
    <ErrorBoundary>
      <NavigationBridge />
      <StartupGate>
        <AppRoutes />
      </StartupGate>
      <ToastHost />
    </ErrorBoundary>
  </HashRouter>
);
