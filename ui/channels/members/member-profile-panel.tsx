/*
 * Shows a member's full profile in a side pane: who they are, what can be done, and for agents
 * their connection and identity. The view comes from `ProfileContext` and feeds the sections,
 * which appear or stay away by its kind and `limited`. For an agent the external agents of the
 * channel are loaded too, and a match by slug adds the connection section. Actions come from
 * `rosterMemberActions`; they put a draft into the composer, open a direct message or open the
 * agent's chat.
 */
import { Button, FieldNote, Icon, isUserAdmin, latePart, type PaneLayout, useKeptFocus, useWrites } from "@core";
import { Bot, Check, ClipboardList, MessageSquare, TriangleAlert } from "lucide-react";
import { type ReactNode, useContext } from "react";
import { SafeLink } from "../../agents";
import { queueChannelDraft } from "../drafts/queued-drafts";
import { SidePaneFrame } from "../side-panes/side-pane-frame";
import type { ExternalAgentRow } from "../tools/external-agents/external-agent";
import { type ExternalAgents, useExternalAgents } from "../tools/external-agents/use-external-agents";
import { openDirectMessage } from "./direct-message";
import { type AgentEntryView, type MemberEntryView, type ProfileTarget, rosterMemberActions } from "./member-entry";
import { MemberNameLines } from "./member-name-lines";
import { ProfileAvatar } from "./profile-avatar";
import { ProfileContext } from "./profile-context";
import "./members.css";

/**
 * The block sits behind a dynamic import, so its code isn't part of this module's own load. `then`
 * picks the named export out of the module.
 */
const ExternalAgentConnectionBlock = latePart(() =>
  import("../tools/external-agents/external-agent-connection-block").then(
    (module) => module.ExternalAgentConnectionBlock,
  ),
);

const AVATAR_SIZE = 96;

export interface MemberProfilePanelProps {
  target: ProfileTarget;
  /** Stands beside the title. */
  place?: string;
  channelSlug: string;
  currentUserId: string;
  mode: PaneLayout;
  onClose: () => void;
  /** Brings up the composer, which takes the drafts. It stands in the pane's place in a small window. */
  onShowMessages: () => void;
  /** Opens an agent's chat by its slug. */
  onOpenAgent?: (slug: string) => void;
}

/** Who a member of the channel is, and what can be done with them. */
export function MemberProfilePanel(props: MemberProfilePanelProps) {
  const { target, place, channelSlug, currentUserId, mode, onClose } = props;
  const context = useContext(ProfileContext);
  const view = context?.view(target);
  // The hook has to run on each render, also for people and before a view exists, so it is called
  // without a channel there and not skipped.
  const external = useExternalAgents(view?.kind === "agent" ? channelSlug : "");
  if (!view) return null;
  // External agents are matched by slug, so an agent without one gets no connection section.
  const outside = view.kind === "agent" && view.slug ? external.bySlug.get(view.slug) : undefined;
  // This is the user's role in this channel, not the role of the member shown.
  const isAdmin = context?.members.some(({ member_id, role }) => member_id === currentUserId && role === "admin");
  // The key on `ProfileActions` makes it start anew for another member, so that a running write or
  // an error doesn't carry over to the next profile. The note about limited access is left out for
  // an external agent, as its connection section already tells more than the name.
  return (
    <SidePaneFrame title="Profile" sub={place} label="Profile" mode={mode} onClose={onClose}>
      <div className="profile">
        <div className="profile-head">
          <ProfileAvatar view={view} size={AVATAR_SIZE} />
          <MemberNameLines view={view} />
        </div>
        <ProfileActions key={view.id} view={view} {...props} />
        {outside && <ProfileConnectionSection row={outside} agents={external} isAdmin={isAdmin} />}
        {view.limited && !outside && (
          <p className="meta">
            {view.kind === "agent"
              ? "You do not have access to this agent, so only its name is shown."
              : "This person is no longer a member of this channel."}
          </p>
        )}
        {view.kind === "human" && view.email && (
          <section>
            <h3 className="profile-part">Contact</h3>
            <SafeLink href={`mailto:${view.email}`}>{view.email}</SafeLink>
          </section>
        )}
        {view.kind === "agent" && !view.limited && <AgentIdentity view={view} />}
      </div>
    </SidePaneFrame>
  );
}

interface ProfileConnectionProps {
  row: ExternalAgentRow;
  agents: ExternalAgents;
  /** Of the channel. */
  isAdmin?: boolean;
}

/**
 * Two separate rights go to the block: `isAdmin` comes from the user's role in the channel, while
 * `canManageCredentials` asks `isUserAdmin()`. One may hold without the other.
 */
function ProfileConnectionSection({ row, agents, isAdmin = false }: ProfileConnectionProps) {
  // A revoked agent has no button left.
  const region = useKeptFocus<HTMLElement>();
  // `tabIndex={-1}` lets the section take the focus from code without becoming a stop for Tab. The
  // key makes the block start anew for another agent.
  return (
    <section ref={region} tabIndex={-1}>
      <h3 className="profile-part">Connection</h3>
      <ExternalAgentConnectionBlock
        key={row.agentId}
        row={row}
        isAdmin={isAdmin}
        canManageCredentials={isUserAdmin()}
        onTest={() => agents.test(row.agentId)}
        onRevoke={() => agents.revoke(row.agentId)}
        onRotate={() => agents.rotateToken(row.agentId)}
        onUpdateRoutine={(values) => agents.updateRoutine(row.agentId, values)}
      />
    </section>
  );
}

/**
 * Offers a button for each action that is not null. Opening a bot chat also needs `onOpenAgent`,
 * so without that callback the button is missing even for an agent with a slug.
 */
function ProfileActions(props: MemberProfilePanelProps & { view: MemberEntryView }) {
  const { view, channelSlug, currentUserId, onShowMessages, onOpenAgent } = props;
  const { message, botChat, assign } = rosterMemberActions(view, currentUserId, channelSlug);
  const writes = useWrites();

  // Used for a message to an agent and for a task; both end as text under the channel's slug. The
  // composer is called up first so that the user sees the draft arrive.
  const draft = (text: string) => {
    onShowMessages();
    queueChannelDraft(channelSlug, text);
  };
  // For an agent, "Message" drafts a mention in the channel; for a person it opens a direct
  // message. No follow-up is passed to the write, so the panel stays open afterwards.
  const send = () => {
    if (message?.kind === "draft") draft(message.text);
    if (message?.kind === "dm") {
      void writes.write("dm", () => openDirectMessage(message.userId, "Could not start the conversation"));
    }
  };
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div role="group" aria-label="Actions" className="profile-acts">
        {message && (
          <Button icon={MessageSquare} busy={writes.running("dm")} busyLabel="Opening…" onClick={send}>
            Message
          </Button>
        )}
        {botChat && onOpenAgent && (
          <Button icon={Bot} onClick={() => onOpenAgent(botChat)}>
            Open Bot Chat
          </Button>
        )}
        {assign && (
          <Button icon={ClipboardList} onClick={() => draft(assign)}>
            Assign to agent
          </Button>
        )}
      </div>
      {writes.error && <FieldNote error>{writes.error}</FieldNote>}
      {assign && <p className="meta">Actions only prepare a draft or open a chat. Nothing is sent for you.</p>}
    </>
  );
}

/**
 * Rendered only for agents that are not limited, so a missing value here means that it was not
 * shared or not set.
 */
function AgentIdentity({ view }: { view: AgentEntryView }) {
  const { description, isApp, model, runsOn, did, capabilities, attestation } = view;
  // The description, the app note and the attestation don't count: an agent with nothing but a
  // description still gets the sentence about missing details.
  const isSilent = !model && !runsOn && !did && capabilities.length === 0;
  // Scope and expiry are told only for an authorized attestation, as in a label followed by "·
  // unrestricted · no expiry". Otherwise the label stands alone, such as "Not shared".
  const vouched = attestation?.authorized
    ? [attestation.label, attestation.scope, attestation.expiry].join(" · ")
    : attestation?.label;
  return (
    <section>
      <h3 className="profile-part">Identity</h3>
      {description && <p>{description}</p>}
      {isApp && <p className="meta">App agent: runs only when you mention it or message it directly.</p>}
      <dl className="pairs">
        {model && <Pair name="Model">{model}</Pair>}
        {runsOn && <Pair name="Runs on">{runsOn}</Pair>}
        {did && (
          <Pair name="DID">
            <code className="mono">{did}</code>
          </Pair>
        )}
        {attestation && (
          <Pair name="Owner attestation">
            <Icon
              icon={attestation.authorized ? Check : TriangleAlert}
              size="sm"
              className={attestation.authorized ? "tone-ok" : "tone-attention"}
            />{" "}
            {vouched}
          </Pair>
        )}
      </dl>
      {capabilities.length > 0 && (
        <p className="profile-chips">
          {capabilities.map((capability) => (
            <span key={capability} className="chip">
              {capability}
            </span>
          ))}
        </p>
      )}
      {isSilent && <p className="meta">No identity details are shared with your role.</p>}
    </section>
  );
}

/**
 * A fragment and not an element, so that the term and its value stay direct children of the list.
 */
const Pair = ({ name, children }: { name: string; children: ReactNode }) => (
  <>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </>
);
