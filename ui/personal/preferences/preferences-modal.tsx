/*
 * Shows the preferences in a modal layer: a list of sections on one side and the pane of the
 * current one on the other. At the opening it asks for the grants and, for administrators, the
 * workspace's action setting; the answers decide whether those two sections are listed and give
 * their panes a first content. Clicks and keys both end in `choose`, which discards answers that
 * have gone out of date, changes the section and tells the caller.
 */
import { canActAsAdmin, type fetchWithTimeout, Icon, IconButton, OverlayLayer, useLayerClose, useLoaded } from "@core";
import type { UserData } from "@shared/bridge";
import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { fetchGrants, type GrantCallResult, type GrantSettings } from "../../agents";
import { AccessibilityPane } from "./accessibility-pane";
import { AccountPane, type PreferenceAccountActions } from "./account-pane";
import { type ActionControlResult, fetchActionControl } from "./action-control";
import { ActionGrantsPane } from "./action-grants-pane";
import { AgentActionsSection } from "./agent-actions-section";
import { AppearancePane } from "./appearance-pane";
import { KeyboardPane } from "./keyboard-pane";
import type { LookChoiceProps } from "./look-choices";
import { MessagesPane } from "./messages-pane";
import { NotificationsPane } from "./notifications-pane";
import {
  ACTION_GRANTS_SECTION,
  AGENT_ACTIONS_SECTION,
  nextSettingsSection,
  PREFERENCE_SECTIONS,
  type PreferenceSection,
  type PreferenceSectionId,
} from "./preference-sections";
import "./preferences.css";

export interface PreferencesModalProps extends LookChoiceProps {
  user?: Pick<UserData, "id" | "name" | "email"> | null;
  account: PreferenceAccountActions;
  /**
   * Read at mount only; changing it while the dialog is open has no effect.
   */
  initialSection?: PreferenceSectionId;
  /** Told of every choice, so that the next opening can begin there. */
  onSection?: (section: PreferenceSectionId) => void;
  returnFocusTo?: HTMLElement | null;
  onClose: () => void;
  isAdmin?: boolean;
  /**
   * Serves both the request at the opening and the pane's own requests, as `grantsFetcher` does
   * for grants.
   */
  actionFetcher?: typeof fetchWithTimeout;
  /** What the workspace's action setting answered already; then it is not asked again. */
  workspaceProbe?: ActionControlResult;
  grantsFetcher?: typeof fetchWithTimeout;
  /**
   * Takes the place of the request for grants at the opening.
   */
  grantsProbe?: GrantCallResult<GrantSettings>;
}

/**
 * These ids tie the tabs to the panel and to the caption through ARIA attributes, and `tabId` is
 * also how the key handler finds the tab to focus.
 */
const WORKSPACE_CAPTION = "tq-prefs-workspace";
const PANEL = "tq-prefs-panel";
const tabId = (section: PreferenceSectionId) => `tq-prefs-tab-${section}`;

/**
 * The content is a component of its own so that its `useLayerClose` runs inside the `OverlayLayer`
 * and not beside it.
 */
export function PreferencesModal(props: PreferencesModalProps) {
  const { returnFocusTo, onClose } = props;
  return (
    <OverlayLayer kind="modal" label="Preferences" className="prefs" returnFocusTo={returnFocusTo} onClose={onClose}>
      <Preferences {...props} />
    </OverlayLayer>
  );
}

function Preferences(props: PreferencesModalProps) {
  // The default applies only when `isAdmin` is undefined; an explicit false stays false.
  const { tweaks, setTweak, initialSection = "appearance", onSection, isAdmin = canActAsAdmin() } = props;
  const look = { tweaks, setTweak };
  const { actionFetcher, grantsFetcher } = props;
  const { close } = useLayerClose();
  // This is the wish, not what is shown. Opened with "agent-actions", the dialog shows Appearance
  // until the workspace has answered and then changes over by itself, because `chosen` was kept.
  const [chosen, setChosen] = useState(initialSection);

  // A null key means that nothing is loaded, so others than administrators cause no request and
  // `workspace.value` stays undefined.
  const workspace = useLoaded(
    isAdmin ? "workspace" : null,
    async (_, signal) => props.workspaceProbe ?? fetchActionControl({ signal }, actionFetcher),
  );
  const grants = useLoaded("grants", async () => props.grantsProbe ?? fetchGrants(grantsFetcher));
  // "unavailable" counts too: a service that failed keeps its section, where the failure can be
  // shown. While no answer is there, the section is absent.
  const hasGrants = grants.value?.kind === "ok" || grants.value?.kind === "unavailable";
  const hasWorkspace = workspace.value !== undefined && workspace.value.kind !== "hidden";

  const personal = hasGrants ? [...PREFERENCE_SECTIONS, ACTION_GRANTS_SECTION] : PREFERENCE_SECTIONS;
  const visible = hasWorkspace ? [...personal, AGENT_ACTIONS_SECTION] : personal;
  // One that was asked for may only appear when its service has answered.
  const section = visible.find(({ id }) => id === chosen) ?? visible[0];
  const current = section?.id ?? "appearance";

  const choose = (next: PreferenceSectionId) => {
    // What was read at the opening is out of date once its pane has been used.
    if (next !== "agent-actions" && current === "agent-actions") workspace.change(() => ({ kind: "unavailable" }));
    // "unavailable" is chosen because it drops the data but keeps the tab. On return
    // `initialGrants` is undefined, so the pane does not start from the old list.
    if (next !== "action-grants" && current === "action-grants") grants.change(() => ({ kind: "unavailable" }));
    setChosen(next);
    onSection?.(next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Combinations with a modifier are left to the browser and the program, such as Alt+Left for
    // going back.
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // Built from the visible sections, so the keys wrap round what is really listed: with all
    // eight, Up at index 0 leads to index 7.
    const ids = visible.map(({ id }) => id);
    const next = nextSettingsSection(current, event.key, ids);
    // For a key that does not move, the default action must survive; Tab, for one, still has to
    // leave the list.
    if (!next) return;
    event.preventDefault();
    choose(next);
    // The focus does not follow the selection by itself. The target is already in the document,
    // since `next` comes from the visible ids, and its `tabIndex` of -1 does not prevent focusing
    // by script.
    document.getElementById(tabId(next))?.focus();
  };

  const tab = ({ id, label, icon }: PreferenceSection, caption?: string) => (
    <button
      key={id}
      type="button"
      className="row"
      role="tab"
      id={tabId(id)}
      aria-controls={PANEL}
      aria-selected={id === current}
      aria-describedby={caption}
      tabIndex={id === current ? 0 : -1}
      onClick={() => choose(id)}
    >
      <Icon icon={icon} />
      <span className="grow cut">{label}</span>
    </button>
  );
  // Functions instead of elements, so that only the current section's pane is created. The record
  // type demands an entry for every section id.
  const panes: Record<PreferenceSectionId, () => ReactNode> = {
    appearance: () => <AppearancePane {...look} />,
    messages: () => <MessagesPane {...look} />,
    accessibility: () => <AccessibilityPane {...look} />,
    notifications: () => <NotificationsPane />,
    keyboard: () => <KeyboardPane />,
    // The dialog is closed before an account action starts.
    account: () => <AccountPane user={props.user} actions={props.account} onBeforeAction={() => close(true)} />,
    "action-grants": () => (
      <ActionGrantsPane
        initialGrants={grants.value?.kind === "ok" ? grants.value.data : undefined}
        fetcher={grantsFetcher}
      />
    ),
    "agent-actions": () => (
      <AgentActionsSection
        initialView={workspace.value?.kind === "ok" ? workspace.value.view : undefined}
        fetcher={actionFetcher}
      />
    ),
  };

  // The panel's `key` is the current section, so React builds it anew at each change: neither the
  // scroll position nor a pane's local state carries over.
  return (
    <>
      <nav className="sidebar narrow" aria-label="Preferences sections">
        <header className="side-head">
          <h2>Preferences</h2>
        </header>
        <div className="prefs-tabs scroll" role="tablist" aria-orientation="vertical" onKeyDown={onKeyDown}>
          {personal.map((entry) => tab(entry))}
          {hasWorkspace && (
            <>
              <div className="sec" id={WORKSPACE_CAPTION} data-testid="prefs-workspace-group">
                <span className="sec-label">Workspace</span>
              </div>
              {tab(AGENT_ACTIONS_SECTION, WORKSPACE_CAPTION)}
            </>
          )}
        </div>
      </nav>
      <section className="prefs-main">
        <header className="screen-head">
          <h3 className="grow cut">{section?.title ?? section?.label}</h3>
          <IconButton icon={X} label="Close preferences" onClick={() => close(true)} />
        </header>
        <div
          key={current}
          className="prefs-panel scroll"
          role="tabpanel"
          id={PANEL}
          aria-labelledby={tabId(current)}
          tabIndex={-1}
        >
          {panes[current]()}
        </div>
      </section>
    </>
  );
}
