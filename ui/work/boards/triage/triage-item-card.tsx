import { Button, Clamp, Icon, StateLabel, type Tone } from "@core";
import {
  Cable,
  CodeXml,
  GitPullRequest,
  Hand,
  Inbox,
  type LucideIcon,
  Mail,
  MessageSquare,
  Sparkles,
} from "lucide-react";
import { useState } from "react";
import { SafeLink } from "../../../agents";
import { type CrewlineTriageItem, TRIAGE_STATUS_INFO } from "../../../crewline";
import { PriorityMark } from "../frame/task-signs";
import { snoozeLeftLabel, TRIAGE_ACTIONS, type TriageStep, withSureness } from "./triage-rules";

const SOURCE_ICONS: Readonly<Record<string, LucideIcon>> = {
  manual: Hand,
  github: GitPullRequest,
  slack: MessageSquare,
  email: Mail,
  api: CodeXml,
  integration: Cable,
};

const TONES: Readonly<Record<string, Tone>> = { blue: "working", green: "ok", red: "danger", amber: "attention" };

const ACTIONS: readonly TriageStep[] = ["accept", "duplicate", "snooze", "decline"];

export interface TriageItemCardProps {
  item: CrewlineTriageItem;
  isSuggesting: boolean;
  onProcess: (item: CrewlineTriageItem, action: TriageStep) => void;
  onSuggest: (item: CrewlineTriageItem) => void;
}

const isWebAddress = (address: string | undefined) =>
  /^https?:\/\//i.test(address ?? "") && URL.canParse(address ?? "");

/** One incoming request, and what can be done with it. */
export function TriageItemCard({ item, isSuggesting, onProcess, onSuggest }: TriageItemCardProps) {
  const { title, description, status, priority, source, sourceUrl, labels } = item;
  const { label, tone } = TRIAGE_STATUS_INFO[status] ?? TRIAGE_STATUS_INFO["pending"] ?? { label: status, tone: "" };
  const sleeps = status === "snoozed" && snoozeLeftLabel(item.snoozedUntil);
  const isPending = status === "pending";
  return (
    <li className="item triage-item">
      <span className="mark">
        <Icon icon={SOURCE_ICONS[source] ?? Inbox} />
      </span>
      <div className="item-body">
        <span className="item-line">
          <b className="item-title">{title}</b>
          {priority && <PriorityMark priority={priority} />}
          <StateLabel tone={TONES[tone]}>{label}</StateLabel>
        </span>
        {description && (
          <Clamp as="p" className="triage-text">
            {description}
          </Clamp>
        )}
        <div className="facts">
          <span>{source}</span>
          {isWebAddress(sourceUrl) && (
            <SafeLink href={sourceUrl} rel="noopener noreferrer" className="text-link">
              source
            </SafeLink>
          )}
          {sleeps && <span>{sleeps}</span>}
          {labels.map((name) => (
            <span key={name} className="faint">
              {name}
            </span>
          ))}
        </div>
        <Outcome item={item} />
        <Suggestions item={item} />
        {isPending && (
          <div className="acts">
            {ACTIONS.map((action) => (
              <Button key={action} small onClick={() => onProcess(item, action)}>
                {action === "duplicate" ? "Duplicate" : TRIAGE_ACTIONS[action].submit}
              </Button>
            ))}
            {!item.suggestionsGenerated && (
              <Button kind="quiet" small icon={Sparkles} busy={isSuggesting} onClick={() => onSuggest(item)}>
                Suggest
              </Button>
            )}
          </div>
        )}
      </div>
    </li>
  );
}

function Outcome({ item: { declineReason, duplicateOfTaskId, convertedTaskId } }: { item: CrewlineTriageItem }) {
  const lines = [
    declineReason && `Declined: ${declineReason}`,
    duplicateOfTaskId && `Duplicate of ${duplicateOfTaskId}`,
    convertedTaskId && `→ task ${convertedTaskId}`,
  ];
  return lines.map(
    (line) =>
      line && (
        <p key={line} className="triage-text">
          {line}
        </p>
      ),
  );
}

function Suggestions({ item }: { item: CrewlineTriageItem }) {
  const [isOpen, setOpen] = useState(false);
  const { suggestedAssignee, suggestedPriority, suggestedLabels, possibleDuplicates } = item.aiSuggestions ?? {};
  const lines = [
    suggestedAssignee &&
      withSureness(
        `Assignee: ${suggestedAssignee.agentName || suggestedAssignee.agentId}`,
        suggestedAssignee.confidence,
      ),
    suggestedPriority && withSureness(`Priority: ${suggestedPriority.priority}`, suggestedPriority.confidence),
    suggestedLabels?.length && `Labels: ${suggestedLabels.join(", ")}`,
    possibleDuplicates?.length &&
      `Possible duplicates: ${possibleDuplicates.map(({ title, taskId }) => title || taskId).join(", ")}`,
  ].filter(Boolean);
  if (lines.length === 0) return null;
  return (
    <div className="triage-hints">
      <Button kind="quiet" small flush icon={Sparkles} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        AI suggestions
      </Button>
      {isOpen && lines.map((line) => <p key={line}>{line}</p>)}
    </div>
  );
}
