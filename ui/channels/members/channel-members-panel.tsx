/*
 * Lists a channel's agents and users in two sections, and gives its admins the means to add,
 * remove and approve members and to change how agents listen. Rows, join requests and the banner
 * share one `writes`, so busy marks and errors come from a single place. Agents from outside have
 * a second source, which is matched to the members by slug. Approving, adding and inviting all end
 * in `reload`.
 */
import { askConfirm, Banner, Button, mergeClassNames, ShownPart, useKeptFocus } from "@core";
import { UserPlus } from "lucide-react";
import { useState } from "react";
import type { ChannelMember } from "../record";
import { isRevoked } from "../tools/external-agents/external-agent";
import { useExternalAgents } from "../tools/external-agents/use-external-agents";
import { AddMembersModal } from "./add-members-modal";
import { isChannelAdmin } from "./channel-admin";
import { ExternalAgentLine } from "./external-agent-line";
import { JoinRequests } from "./join-requests";
import { type MemberKind, memberMatchesFilter } from "./member-filter";
import { AgentRow, UserRow } from "./member-row";
import { useMemberChanges } from "./use-member-changes";
import "./members.css";

export interface ChannelMembersPanelProps {
  channelSlug: string;
  members: ChannelMember[];
  onMembersChange: (members: ChannelMember[]) => void;
  currentUserId: string;
  /** That in the workspace. */
  currentUserRole: string;
  onlineUserIds: ReadonlySet<string>;
  workingAgentSlugs: ReadonlySet<string>;
  waitingAgentSlugs: ReadonlySet<string>;
  /** Stands in a frame of its own, and names open profiles. */
  embedded?: boolean;
  query?: string;
  kind?: MemberKind;
}

const removalQuestion = (name: string) => ({
  title: `Remove ${name} from this channel?`,
  message:
    "An agent that was invited into this channel is revoked with it: its secret stops working, and it can only be invited anew.",
  confirmLabel: "Remove",
  variant: "destructive" as const,
});

/** The agents and people of a channel, and what its admins can change about them. */
export function ChannelMembersPanel(props: ChannelMembersPanelProps) {
  const { channelSlug, members, currentUserId, currentUserRole, embedded = false, query = "", kind = "all" } = props;
  const { onlineUserIds, workingAgentSlugs, waitingAgentSlugs } = props;
  const [isAdding, setAdding] = useState(false);
  // The whole props go in, among them `onMembersChange`, which the panel itself does not call. It
  // keeps no copy of the members and draws what comes in through `members`.
  const { writes, remove, cycleMode, reload } = useMemberChanges(props);
  const region = useKeptFocus<HTMLDivElement>();
  // Looks through all `members` and not the filtered ones: otherwise a channel admin would lose
  // the controls as soon as a search hid their own row.
  const canManage = isChannelAdmin({ id: currentUserId, role: currentUserRole }, members);

  // Only an agent can be one.
  const external = useExternalAgents(members.some((member) => member.member_type === "agent") ? channelSlug : "");
  // The sections count what passes the filter, the panel's heading counts everyone. With 12
  // members and a search that finds two agents and one user, the headings say 12, 2 and 1.
  const shown = members.filter((member) => memberMatchesFilter(member, query, kind));
  const agents = shown.filter((member) => member.member_type === "agent");
  const users = shown.filter((member) => member.member_type === "user");
  const removeAsked = async (member: ChannelMember) => {
    const outside = external.bySlug.get(member.slug);
    // Others can be added again as they were.
    const isLost = member.member_type === "agent" && outside !== undefined && !isRevoked(outside);
    // Only a loss is asked about: a user, an agent without an external entry or one already
    // revoked goes without a question. A refusal leaves the member untouched.
    if (!isLost || (await askConfirm(removalQuestion(member.name)))) void remove(member);
  };
  // What both kinds of row share. `onRemove` stays undefined for those who cannot manage the
  // channel and for the user's own row, so admins cannot remove themselves here.
  const common = (member: ChannelMember) => ({
    key: member.member_id,
    member,
    hasProfile: embedded,
    busy: writes.running(member.member_id),
    onRemove: canManage && member.member_id !== currentUserId ? () => void removeAsked(member) : undefined,
  });

  return (
    <div ref={region} className={mergeClassNames("members-panel", !embedded && "members-col narrow scroll")}>
      {writes.error && (
        <Banner tone="danger" onDismiss={writes.clearError}>
          {writes.error}
        </Banner>
      )}
      <header className="members-head">
        <h3 className="grow strong">Members ({members.length})</h3>
        {canManage && (
          <Button small icon={UserPlus} onClick={() => setAdding(true)}>
            Add member
          </Button>
        )}
      </header>
      {canManage && <JoinRequests channelSlug={channelSlug} writes={writes} onApproved={() => void reload()} />}
      <section>
        <h3 className="rule">Agents ({agents.length})</h3>
        <ShownPart of={agents}>
          {(member) => {
            // The key is taken out because React wants it given directly and not in a spread. For
            // agents it belongs on the outer div, which is the item of the list.
            const { key, ...row } = common(member);
            // Decides how the agent is drawn. With a match it gets the outside class, a line of
            // its own with revoking for admins, and no change of mode; without one, none of these
            // apply but admins can change the mode.
            const outside = external.bySlug.get(member.slug);
            return (
              <div key={key} className={outside && "member-outside"}>
                <AgentRow
                  {...row}
                  isWorking={workingAgentSlugs.has(member.slug)}
                  isWaiting={waitingAgentSlugs.has(member.slug)}
                  isRevoked={outside && isRevoked(outside)}
                  // One that lives outside hears mentions only.
                  onCycleMode={canManage && !outside ? () => void cycleMode(member) : undefined}
                />
                {outside && (
                  <ExternalAgentLine
                    row={outside}
                    onRevoke={canManage ? () => external.revoke(outside.agentId) : undefined}
                  />
                )}
              </div>
            );
          }}
        </ShownPart>
      </section>
      <section>
        <h3 className="rule">Users ({users.length})</h3>
        <ShownPart of={users}>
          {(member) => {
            // Presence is looked up by member id, whereas the working and waiting sets above are
            // asked by slug.
            const { key, ...row } = common(member);
            return <UserRow key={key} {...row} isOnline={onlineUserIds.has(member.member_id)} />;
          }}
        </ShownPart>
      </section>
      {isAdding && (
        <AddMembersModal
          channelSlug={channelSlug}
          existingMemberIds={members.map((member) => member.member_id)}
          canInviteExternal
          onExternalCreated={() => {
            // The new agent is a member and an external agent at once, so both sources are asked
            // again. With the members alone, its row could appear without the external line. The
            // dialog is not closed here, since the wizard still has something to show.
            void reload();
            void external.reload();
          }}
          onClose={() => setAdding(false)}
          onAdded={() => {
            // Here the dialog does close, so each opening adds one person or agent from the
            // directory.
            setAdding(false);
            void reload();
          }}
        />
      )}
    </div>
  );
}
