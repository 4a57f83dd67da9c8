/*
 * Translates between the shell's selection and the rail: which areas are lit, what a press on each
 * does, and which screens take the sidebar's room. The functions keep no state, so the caller has
 * to call them again after the selection changes.
 */
import { openPlace } from "@core";
import { isDirectMessage } from "../../../channels";
import type { RailProps } from "../chrome";
import type { ShellView } from "../model/shell-view";
import type { ShellSelection } from "../model/use-shell-selection";

/**
 * Pages of single apps are not listed, as their names vary; isWide knows them by the prefix
 * "app:".
 */
const WIDE_VIEWS: readonly ShellView[] = ["crewline", "workflows", "apps", "console", "dms"];

/** Screens that need the sidebar's room as well. */
export const isWide = ({ view, activity }: ShellSelection["selection"]): boolean =>
  activity !== null || view.startsWith("app:") || WIDE_VIEWS.includes(view);

/** The area that is lit in the rail: the one that was pressed. */
export function activeAreas({ selection }: ShellSelection): RailProps["active"] {
  const { view, activity, channel } = selection;
  // While activity is set no view counts, so the activity area is lit alone.
  const isIn = (...views: ShellView[]) => activity === null && views.includes(view);
  // A direct message is shown in the "channels" view too, so the open channel decides: with one
  // open dms is lit and channels is not.
  const isDmOpen = isIn("channels") && channel !== null && isDirectMessage(channel.channel);
  return {
    home: isIn("home"),
    ossen: isIn("ossen"),
    activity: activity !== null,
    channels: isIn("channels") && !isDmOpen,
    dms: isIn("dms") || isDmOpen,
    crewline: isIn("crewline"),
    missions: false,
    files: false,
    workflows: isIn("workflows"),
    apps: isIn("apps") || (activity === null && view.startsWith("app:")),
    console: isIn("console"),
  };
}

export function areaActions(shell: ShellSelection): RailProps["go"] {
  return {
    home: shell.openHome,
    ossen: shell.openOssen,
    activity: () => shell.openActivity(),
    channels() {
      const open = shell.selection.channel?.channel;
      // A direct message belongs to another area.
      if (open && !isDirectMessage(open)) shell.openView("channels");
      else shell.openChannels();
    },
    dms: () => shell.openViewAlone("dms"),
    crewline: () => shell.openView("crewline"),
    // Missions and files are opened as places and not as views of the shell, and activeAreas has
    // both fixed at false.
    missions: () => openPlace({ kind: "mission" }),
    files: () => openPlace({ kind: "files" }),
    workflows: () => shell.openView("workflows"),
    apps: () => shell.openViewAlone("apps"),
    console: () => shell.openViewAlone("console"),
  };
}
