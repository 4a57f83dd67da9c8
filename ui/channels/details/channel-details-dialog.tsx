/*
 * Puts the details of a channel into a dialog with tabs and guards it against closing over unsaved
 * settings. The outer component owns the closing: it keeps the unsaved flag, answers whether the
 * dialog may close, and wraps the profile context so that opening a profile closes the dialog
 * first. The inner one works out the user's rights, derives the tabs from them and mounts the
 * chosen tab alone. The settings editor reports back through onUnsaved, which sets the flag that
 * the outer component reads.
 */
import { askConfirm, Dialog, SearchField, Select, TabPanel, Tabs } from "@core";
import { Hash, Lock } from "lucide-react";
import { useCallback, useContext, useMemo, useRef, useState } from "react";
import { ChannelMembersPanel } from "../members/channel-members-panel";
import type { ProfileTarget } from "../members/member-entry";
import type { MemberKind } from "../members/member-filter";
import { ProfileOpenContext } from "../members/profile-context";
import { PLAIN_LEVEL_OPTIONS } from "../options/notification-level";
import { useNotificationLevel } from "../options/use-notification-level";
import type { ChannelMember, ChannelUser } from "../record";
import { ChannelConfigEditor } from "../tools/config";
import { AboutTab, type AboutTabProps } from "./about-tab";
import { ChannelAgentsTab, type ChannelAgentsTabProps } from "./channel-agents-tab";
import { type DetailsTab, detailsTabsFor, mayEditChannel, resolveDetailsTab } from "./details-tabs";
import "./details.css";

const KINDS: readonly { value: MemberKind; label: string }[] = [
  { value: "all", label: "All" },
  { value: "human", label: "Humans" },
  { value: "agent", label: "Agents" },
];

/**
 * Most props are borrowed from the two tabs that use them, so a change of their types carries
 * through. The slug and the right to edit are left out because the dialog derives both itself.
 */
export interface ChannelDetailsDialogProps
  extends Pick<AboutTabProps, "channel" | "topic" | "onSaveTopic" | "onLeave" | "onArchive">,
    Omit<ChannelAgentsTabProps, "channelSlug" | "mayEdit"> {
  members: ChannelMember[];
  onMembersChange: (members: ChannelMember[]) => void;
  currentUser: ChannelUser | null;
  initialTab: DetailsTab;
  returnFocusTo: HTMLElement | null;
  onClose: () => void;
  onlineUserIds: ReadonlySet<string>;
}

/** The facts of a channel and, for those who may, its administration. */
export function ChannelDetailsDialog(props: ChannelDetailsDialogProps) {
  const { channel, isMember, returnFocusTo, onClose } = props;
  const profiles = useContext(ProfileOpenContext);
  // A profile opens beside the messages, which the dialog would hide.
  const closingProfiles = useMemo(
    () =>
      profiles && {
        // The order matters: the dialog closes, then the profile opens through the surrounding
        // context. This path calls onClose directly, so mayClose is not consulted. Without a
        // surrounding provider the value stays null and is passed on as such.
        open: (target: ProfileTarget) => {
          onClose();
          profiles.open(target);
        },
      },
    [profiles, onClose],
  );
  // A ref and not state: a change needs no new render, and mayClose reads the value of the moment
  // at which the user tries to close.
  const isUnsaved = useRef(false);
  // Keeps one identity over all renders, so the editor can use it in an effect without that effect
  // running again.
  const tellUnsaved = useCallback((now: boolean) => {
    isUnsaved.current = now;
  }, []);
  // Answers at once, while the question takes time. With unsaved changes the answer is false, and
  // a later "Discard" calls onClose itself, past this check, so the flag needs no reset. If
  // isMeant is false, the closing is refused without a question.
  const mayClose = (isMeant: boolean) => {
    if (!isUnsaved.current) return true;
    const question = { title: "Discard unsaved changes?", confirmLabel: "Discard", variant: "destructive" } as const;
    if (isMeant) void askConfirm(question).then((isSure) => isSure && onClose());
    return false;
  };
  return (
    <Dialog
      icon={channel.is_private ? Lock : Hash}
      title={channel.name}
      aside={isMember && <NotificationSelect slug={channel.slug} />}
      label={`Channel details: ${channel.name}`}
      returnFocusTo={returnFocusTo}
      onClose={onClose}
      mayClose={mayClose}
      className="details-dialog"
    >
      <ProfileOpenContext value={closingProfiles}>
        <Details {...props} onUnsaved={tellUnsaved} />
      </ProfileOpenContext>
    </Dialog>
  );
}

/**
 * Rights and tabs are computed anew on each render, so they follow when the members or the user
 * change.
 */
function Details(props: ChannelDetailsDialogProps & { onUnsaved: (isUnsaved: boolean) => void }) {
  const { channel, members, currentUser, onClose, onUnsaved } = props;
  const mayEdit = mayEditChannel(channel, currentUser, members);
  const tabs = detailsTabsFor(members, mayEdit);
  // Holds what was asked for, not what is shown. If the user loses the right to edit while on
  // "settings", the tab falls back to "about", and comes back should the right return. The initial
  // tab counts only on the first render.
  const [wanted, setWanted] = useState(props.initialTab);
  const tab = resolveDetailsTab(tabs, wanted);
  return (
    <>
      <Tabs id="channel-details" label="Channel details" tabs={tabs} value={tab} onChange={setWanted} />
      <TabPanel
        id="channel-details"
        value={tab}
        className={tab === "settings" ? "details-config" : "scroll details-body"}
      >
        {tab === "about" && <AboutTab {...props} mayEdit={mayEdit} onGone={onClose} />}
        {tab === "members" && <MembersTab {...props} />}
        {tab === "agents" && <ChannelAgentsTab {...props} channelSlug={channel.slug} mayEdit={mayEdit} />}
        {tab === "settings" && (
          <ChannelConfigEditor channelSlug={channel.slug} members={members} onUnsaved={onUnsaved} />
        )}
      </TabPanel>
    </>
  );
}

/**
 * A component of its own, so that its hook runs only when the dialog draws it, which is for
 * members.
 */
function NotificationSelect({ slug }: { slug: string }) {
  const { level, choose } = useNotificationLevel(slug);
  return <Select fit aria-label="Notifications" options={PLAIN_LEVEL_OPTIONS} value={level} onChange={choose} />;
}

/**
 * Search text and filter live here, and this component is mounted only while its tab is shown, so
 * both start afresh after a change of tab. Without a current user, the panel gets an empty ID and
 * the plain "user" role.
 */
function MembersTab(props: ChannelDetailsDialogProps) {
  const { channel, currentUser } = props;
  const [query, setQuery] = useState("");
  const [kind, setKind] = useState<MemberKind>("all");
  return (
    <>
      <div className="details-find">
        <SearchField label="Search members" placeholder="Search members" value={query} onChange={setQuery} />
        <Select fit aria-label="Filter members" options={KINDS} value={kind} onChange={setKind} />
      </div>
      <ChannelMembersPanel
        channelSlug={channel.slug}
        members={props.members}
        onMembersChange={props.onMembersChange}
        currentUserId={currentUser?.id ?? ""}
        currentUserRole={currentUser?.role ?? "user"}
        onlineUserIds={props.onlineUserIds}
        workingAgentSlugs={props.workingAgentSlugs}
        waitingAgentSlugs={props.waitingAgentSlugs}
        embedded
        query={query}
        kind={kind}
      />
    </>
  );
}
