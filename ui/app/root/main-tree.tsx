import { ErrorBoundary, latePart, onUserAuthCleared, ToastHost } from "@core";
import { Fragment, useEffect, useState } from "react";
import { HashRouter } from "react-router";
import { useStore } from "zustand";
import { appSearchParts } from "../../apps";
import { taskRoomNotice } from "../../channels";
import { useShownTask } from "../../crewline";
import { WORK_PAGES } from "../../work";
import { ArtifactViewerHost } from "../artifact-viewer";
import { appSearchSlot, CommandPalette } from "../search";
import { Notices } from "../shell/notices";
import { NavigationBridge } from "./navigation-bridge";
import { AppRoutes } from "./routes";
import { StartupGate } from "./startup-gate";

const OpenedTask = latePart(() => WORK_PAGES.tasks().then((module) => module.OpenedTask));
const TaskRoomNoticeToast = latePart(() => import("./task-room-notice").then((module) => module.TaskRoomNoticeToast));

appSearchSlot.parts = appSearchParts;

/** The task that a message, a chat or a room has opened. */
function ShownTask() {
  const task = useShownTask();
  return task && <OpenedTask key={task} task={task} />;
}

/** Its module is fetched in a quiet moment, since hardly any start has something to tell. */
function ShownNotice() {
  const { notice } = useStore(taskRoomNotice);
  return notice && <TaskRoomNoticeToast />;
}

/** Outside the sign-in gate: what is open here would stay on screen when the session of its user ends. */
function OpenAnywhere() {
  const [signOuts, setSignOuts] = useState(0);
  useEffect(() => onUserAuthCleared(() => setSignOuts((count) => count + 1)), []);
  return (
    <Fragment key={signOuts}>
      <CommandPalette />
      <ArtifactViewerHost />
      <ShownTask />
    </Fragment>
  );
}

/** The main window. What stands before the gate does not wait for the session. */
export const MainTree = () => (
  <HashRouter>
    <ErrorBoundary>
      <NavigationBridge />
      <OpenAnywhere />
      <ShownNotice />
      <StartupGate>
        <AppRoutes />
        <Notices />
      </StartupGate>
      <ToastHost />
    </ErrorBoundary>
  </HashRouter>
);
