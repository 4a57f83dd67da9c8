/*
 * Turns a profile target into what a profile shows, and that into the actions it offers.
 * `rosterMemberView` looks the target up among the channel's members and in the agent index, and
 * settles its kind, name and whether it is `limited`. `rosterMemberActions` takes the finished
 * view and prepares draft texts and ids. `limited` links the two: a limited agent gets no action,
 * and a limited person can't be sent a direct message.
 */
import { quoteUntrustedText, stripControlChars } from "@core";
import { ORCHESTRATOR_AGENT_SLUG } from "../ask-agent";
import { mentionDraft } from "../drafts/queued-drafts";
import type { ChannelMember } from "../record";
import { type AgentAttestationView, agentAttestationState } from "./agent-attestation";
import { type RosterAgent, type RosterIndex, runtimeLabel, shortId } from "./roster-agent";

/** Whose profile is to be shown. */
export interface ProfileTarget {
  /** An agent may be named by its slug as well. */
  memberId: string;
  name: string;
  memberType: "agent" | "user";
}

interface MemberFacts {
  id: string;
  name: string;
  subtitle: string;
  /** Only the name is known: somebody who has left, or an agent that the user may not use. */
  limited: boolean;
}

export interface HumanEntryView extends MemberFacts {
  kind: "human";
  online: boolean;
  email?: string | null;
}

export interface AgentEntryView extends MemberFacts {
  kind: "agent";
  slug: string | null;
  isApp: boolean;
  description?: string;
  avatar?: string;
  model?: string;
  runsOn?: string;
  did?: string;
  capabilities: readonly string[];
  attestation?: Pick<AgentAttestationView, "label" | "authorized" | "scope" | "expiry">;
}

/** A person or agent of a channel, as it is shown. */
export type MemberEntryView = HumanEntryView | AgentEntryView;

/**
 * A field that is null means that the action is not offered; the profile panel leaves out its
 * button.
 */
export interface MemberEntryActions {
  message: { kind: "draft"; text: string } | { kind: "dm"; userId: string } | null;
  /** The slug of the agent whose chat opens. */
  botChat: string | null;
  /** A text for the channel's composer. */
  assign: string | null;
}

/**
 * `runsOn` stays undefined unless one of the three runtime fields is set, so no line about an
 * unreported runtime appears. An undefined attestation means that it was not shared, while null
 * goes on to `agentAttestationState` and reads "Not attested".
 */
function agentFacts(agent: RosterAgent): Partial<AgentEntryView> {
  const { description, avatar, model, runtime, adapter_type, turn_host, agent_did, attestation } = agent;
  return {
    description,
    avatar,
    model,
    runsOn: runtime || adapter_type || turn_host ? runtimeLabel(agent) : undefined,
    did: agent_did && shortId(agent_did),
    attestation:
      attestation === undefined
        ? { label: "Not shared", authorized: false, scope: "", expiry: "" }
        : agentAttestationState(attestation),
  };
}

export function rosterMemberView(
  { memberId, name: givenName, memberType }: ProfileTarget,
  members: readonly ChannelMember[],
  agents: RosterIndex,
  online: ReadonlySet<string>,
): MemberEntryView {
  // The target may carry an id or a slug. The check for a slug comes first so that a member
  // without one can't match.
  const member = members.find(({ member_id, slug }) => member_id === memberId || (slug && slug === memberId));
  // The index is tried with the target's own id, then with the slug of the member found, since the
  // two may know the agent by different keys.
  const agent = agents.get(memberId) ?? (member?.slug ? agents.get(member.slug) : undefined);
  // The first name that is not empty is chosen before it is cleaned. One made up of control
  // characters and blanks therefore ends as "Unknown" and doesn't fall through to the next source.
  const name = stripControlChars(member?.name || agent?.name || givenName).trim() || "Unknown";
  // A member record settles the kind alone. Without one, an agent in the index counts as an agent
  // even if the target says "user".
  const isAgent = member ? member.member_type === "agent" : memberType === "agent" || agent !== undefined;
  if (!isAgent) {
    const subtitle = member ? (member.role === "admin" ? "Admin" : "Member") : "";
    const facts = { id: memberId, name, subtitle, limited: !member };
    return { kind: "human", ...facts, online: online.has(memberId), email: member?.email };
  }
  const isApp = agent?.source === "app";
  return {
    kind: "agent",
    id: agent?.id ?? memberId,
    slug: agent?.slug ?? (member?.slug || null),
    name,
    subtitle: isApp ? "App agent" : "Agent",
    isApp,
    limited: !agent,
    capabilities: agent?.capabilities ?? [],
    ...(agent && agentFacts(agent)),
  };
}

/** What can be done with a member. Texts are only prepared, never sent. */
export function rosterMemberActions(
  view: MemberEntryView,
  currentUserId: string,
  channelSlug: string,
): MemberEntryActions {
  if (view.kind === "agent") {
    // An agent is addressed by its slug, so without one there is nothing to mention or open.
    if (!view.slug || view.limited) return { message: null, botChat: null, assign: null };
    const mention = mentionDraft(view.slug);
    return {
      message: { kind: "draft", text: mention },
      botChat: view.slug,
      assign: `${mention}Please take this task: `,
    };
  }
  const isSelf = view.id === currentUserId;
  // The name is chosen by its owner and ends up in a text meant for an agent, so it is quoted
  // first: a line break in it must not start a line of its own.
  const task = `Create a task for ${quoteUntrustedText(view.name)} in #${channelSlug}: `;
  return {
    message: isSelf || view.limited ? null : { kind: "dm", userId: view.id },
    botChat: ORCHESTRATOR_AGENT_SLUG,
    assign: isSelf ? null : mentionDraft(ORCHESTRATOR_AGENT_SLUG) + task,
  };
}
