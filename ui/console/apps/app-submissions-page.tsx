/*
 * Puts the list of submitted apps into the console's screen frame. The list comes from a module
 * whose import is a promise, which latePart wraps as a component.
 */
import { latePart } from "@core";
import { PackageCheck } from "lucide-react";
import { APP_PAGES } from "../../apps";
import { ConsoleScreen } from "../layout/console-screen";

const SubmissionsList = latePart(() => APP_PAGES.submissions().then((module) => module.SubmissionsList));

/** Where administrators decide which apps get into the catalogue. */
export const AppSubmissionsPage = () => (
  <ConsoleScreen icon={PackageCheck} title="App Submissions" topic="3rd-party app review queue">
    <SubmissionsList />
  </ConsoleScreen>
);
