import { latePart } from "@core";
import { LayoutGrid } from "lucide-react";
import { APP_PAGES } from "../../apps";
import { ConsoleScreen } from "../layout/console-screen";

const AddingApps = latePart(() => APP_PAGES.adding().then((module) => module.AddingApps));

/** The apps that there are for the workspace, which administrators add and take away. */
export const AppsPage = () => (
  <ConsoleScreen icon={LayoutGrid} title="Apps">
    <AddingApps />
  </ConsoleScreen>
);
