/*
 * Turns the state of an external agent into small labels: where it runs, whether it is ready and
 * how its last run went. The wording comes from the status label functions, which return a tone
 * beside the text, and one shared table turns that tone into a colour and icon.
 * ExternalAgentBadges puts the row's badges together, while the message badges decide from a
 * message's metadata alone.
 */
import { mergeClassNames, StateLabel, type Tone } from "@core";
import { Check, CircleAlert, type LucideIcon, TriangleAlert } from "lucide-react";
import { type ExternalAgentRow, isExternalAgentMessage, type Readiness, type Transport } from "./external-agent";
import { deliveryStatusLabel, type LabelTone, readinessLabel } from "./status-labels";
import "./external-agents.css";

/**
 * The tone names here differ from those of StateLabel: "warn" becomes "attention" and "bad"
 * becomes "danger". Other screens build class names from the result, so a warning ends up as
 * "tone-attention". The muted entry is empty on purpose, so spreading it adds neither tone nor
 * icon.
 */
export const LABEL_LOOK: Readonly<Record<LabelTone, { tone?: Tone; icon?: LucideIcon }>> = {
  ok: { tone: "ok", icon: Check },
  warn: { tone: "attention", icon: TriangleAlert },
  bad: { tone: "danger", icon: CircleAlert },
  muted: {},
};

interface BadgeProps {
  className?: string;
}

export const ExternalBadge = ({ className }: BadgeProps) => (
  <StateLabel
    data-testid="external-badge"
    className={className}
    title="Runs outside Tamberlyn on a server you or a teammate operate. Only runs when someone @mentions it."
  >
    External
  </StateLabel>
);

export const GrokRoutineBadge = ({ className }: BadgeProps) => (
  <StateLabel
    data-testid="grok-badge"
    className={className}
    title="A Grok routine reached through its webhook. It replies through the QOR connector."
  >
    Grok routine
  </StateLabel>
);

export interface ReadinessChipProps {
  readiness: Readiness;
  transport: Transport;
  detail: string;
}

/**
 * The test id is fixed while data-readiness carries the raw state, so the state can be told apart
 * without reading the label.
 */
export function ReadinessChip({ readiness, transport, detail }: ReadinessChipProps) {
  const { label, tone, help } = readinessLabel(transport, readiness, detail);
  return (
    <StateLabel data-testid="readiness-chip" data-readiness={readiness} title={help} {...LABEL_LOOK[tone]}>
      {label}
    </StateLabel>
  );
}

/** What became of the latest mention. */
export function LastRunLabel({ row: { lastRun } }: { row: ExternalAgentRow }) {
  if (!lastRun) return <span data-testid="last-run">No runs yet</span>;
  const { label, tone } = deliveryStatusLabel(lastRun.status);
  // Colour is kept for the "bad" tone; a run with another tone shows as plain text. The raw status
  // stays readable in data-run-state, which the "No runs yet" span does not have.
  return (
    <span data-testid="last-run" data-run-state={lastRun.status} className={tone === "bad" ? "tone-danger" : undefined}>
      Last run: {label}
    </span>
  );
}

export const ExternalAgentBadges = ({ row, className }: BadgeProps & { row: ExternalAgentRow }) => (
  <span className={mergeClassNames("guest-badges", className)}>
    <ExternalBadge />
    {row.transport === "grok_routine" && <GrokRoutineBadge />}
    <ReadinessChip readiness={row.readiness} transport={row.transport} detail={row.readinessDetail} />
  </span>
);

/**
 * Metadata is passed on unread, and isExternalAgentMessage makes the decision. On a false answer
 * the first badge below renders nothing, and the second falls back to "Bot".
 */
interface MessageBadgeProps {
  metadata: unknown;
}

/** Beside the author of a message that came from outside. */
export const ExternalAgentMessageBadge = ({ metadata }: MessageBadgeProps) =>
  isExternalAgentMessage(metadata) && <ExternalBadge />;

/** The same for the classic look, which marks every agent. */
export const AuthorBotBadge = ({ metadata }: MessageBadgeProps) =>
  isExternalAgentMessage(metadata) ? <ExternalBadge /> : <StateLabel>Bot</StateLabel>;
