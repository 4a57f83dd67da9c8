/*
 * Lays out the whole screen from one model, which goes to the sidebar, the main area and the
 * dialogs, while the rail gets just its lit areas, actions and badge counts. The open dialog, the
 * preference section and the tweaks are held at this level, so that the rail, sidebar or account
 * actions can open something that a sibling draws. Going to another place closes whatever lies
 * over the screen.
 */
import {
  accentAttribute,
  ErrorBoundary,
  endStart,
  latePart,
  mergeClassNames,
  openPlace,
  tweakCssVariables,
  useGateUser,
  useIsDarkTheme,
  useNewLookTweaks,
} from "@core";
import { useEffect, useMemo, useState } from "react";
import { isMember } from "../../../channels";
import { markAllWatchEventsRead, useUnreadWatchEventCount, useWatchEvents } from "../../../crewline";
import type { PreferenceSectionId } from "../../../personal";
import { useMissionsAvailable } from "../../../work";
import { useChannelDrafts } from "../../sidebar";
import { type AccountActions, LiveRegion, Rail, TopBar, usePreferencesHotkey } from "../chrome";
import { ProjectSettings } from "../dialogs";
import { logOut } from "../log-out";
import { useShellHistory } from "../model/use-shell-history";
import type { ShellProps } from "../model/use-shell-model";
import { activeAreas, areaActions, isWide } from "./rail-areas";
import type { ShellDialog } from "./shell-dialogs";
import { ShellMain } from "./shell-main";
import { ShellSidebar } from "./shell-sidebar";
import { useNewLookModel } from "./use-new-look-model";

const ShellDialogs = latePart(() => import("./shell-dialogs").then((module) => module.ShellDialogs));

export interface NewLookShellProps extends ShellProps {
  /**
   * Reaches the appearance panel by way of ShellDialogs; the shell itself does not call it.
   */
  onSwitchClassic: () => void;
}

const sumOf = (counts: readonly number[]) => counts.reduce((sum, count) => sum + count, 0);

/** The program's main screen: rail, top bar, sidebar, and what the user has opened. */
export function NewLookShell(props: NewLookShellProps) {
  const model = useNewLookModel(props);
  const { shell, channels, dms, known, channelUnreads, activityUnread } = model;
  const history = useShellHistory(model);
  const user = useGateUser();
  const [tweaks, setTweak] = useNewLookTweaks();
  // Rebuilt when `known` changes and not on other renders, so useChannelDrafts keeps getting the
  // same Set.
  const slugs = useMemo(() => new Set(known.map(({ slug }) => slug)), [known]);
  // After a failed channel load the known slugs may lack channels that exist, so null is passed
  // instead of a misleading set.
  const drafts = useChannelDrafts(model.lists.channels.failed ? null : slugs);

  useEffect(endStart, []);

  // Null means no dialog. The preferences have a switch of their own in `prefs`, and ShellDialogs
  // is mounted when either is set.
  const [dialog, setDialog] = useState<ShellDialog | null>(null);
  // Kept outside the modal, which reports changes through setSection, so the preferences start at
  // the section last shown when they are opened without naming one.
  const [section, setSection] = useState<PreferenceSectionId>("appearance");
  const prefs = usePreferencesHotkey();
  const { closePrefs } = prefs;
  const { view, activity, channel, jumpToken } = shell.selection;
  // One string for the place lets the effect below compare by value: view "channels", no activity,
  // slug "mast" and token 3 give "channels  mast 3". A changed jumpToken counts as a move even
  // when the channel stays the same.
  const place = [view, activity, channel?.channel.slug, jumpToken].join(" ");
  // The palette leads on from anywhere, and what lies over the old place would hide the new one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever somebody goes to another place
  useEffect(() => {
    closePrefs();
    setDialog(null);
  }, [place]);
  // ShellDialogs puts the preferences before a dialog, so a dialog left set here would come into
  // view once they close.
  const openPreferences = (wanted: PreferenceSectionId) => {
    setDialog(null);
    setSection(wanted);
    prefs.openPrefs();
  };
  const account: AccountActions = {
    onPreferences: () => openPreferences("appearance"),
    onNotifications: () => openPreferences("notifications"),
    onSetPassword: () => setDialog("password"),
    onClaudeCodeKeys: () => setDialog("claude-code"),
    onLater: () => openPlace({ kind: "later" }),
    onLogout: () => void logOut(),
  };

  // A slug without an entry counts as 0: slugs "a" and "b" with counts { a: 3 } give 3, and an
  // empty list gives 0.
  const unreadIn = (channels: readonly { slug: string }[]) =>
    sumOf(channels.map(({ slug }) => channelUnreads[slug] ?? 0));
  // Decides both the class and whether the sidebar is mounted at all; taking it away also drops
  // its local state, such as which groups are folded.
  const wide = isWide(shell.selection);

  return (
    <div
      className={mergeClassNames("tq shell", wide && "wide")}
      data-theme={useIsDarkTheme() ? "dark" : "light"}
      data-accent={accentAttribute(tweaks)}
      style={tweakCssVariables(tweaks)}
    >
      <Rail
        active={activeAreas(shell)}
        go={areaActions(shell)}
        badges={{
          activity: activityUnread,
          channels: unreadIn(channels?.filter(isMember) ?? []),
          dms: unreadIn(dms ?? []),
        }}
        crewline={{
          unread: useUnreadWatchEventCount(),
          events: useWatchEvents(),
          onOpenTask: (id) => openPlace({ kind: "task", id }),
          onMarkAllRead: markAllWatchEventsRead,
        }}
        missions={useMissionsAvailable()}
        onTheme={() => setDialog("appearance")}
      />
      <TopBar nav={history} user={user} account={account} />
      {!wide && (
        <ShellSidebar model={model} user={user} account={account} draftCount={drafts.length} openDialog={setDialog} />
      )}
      <ErrorBoundary place={model.place}>
        <ShellMain model={model} user={user} drafts={drafts} />
      </ErrorBoundary>
      {(dialog || prefs.open) && (
        <ShellDialogs
          dialog={dialog}
          setDialog={setDialog}
          model={model}
          onSwitchClassic={props.onSwitchClassic}
          look={{ tweaks, setTweak }}
          user={user}
          account={account}
          preferences={{ ...prefs, section, setSection }}
        />
      )}
      <ProjectSettings />
      <LiveRegion />
    </div>
  );
}
