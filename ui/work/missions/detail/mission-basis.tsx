/*
 * Renders the sections that tell where a mission stands: blockers, success criteria, constraints
 * and outcome. Each takes its part of the projection and holds no state; codes go through
 * humanizeCode and longer texts through cleanText. The three lists return nothing when empty,
 * while the outcome is drawn in any case, with fallback words. Only the blocker rows receive
 * actions, for the task they belong to.
 */
import { countText, StateLabel } from "@core";
import { CircleMinus, Milestone } from "lucide-react";
import {
  cleanText,
  coverageInfo,
  formatMissionTime,
  humanizeCode,
  isCriterionMet,
  type MissionBlocker,
  type MissionProjection,
} from "../mission";
import { DetailItem, type MissionDetailActions, Section } from "./section";

interface PartProps {
  mission: MissionProjection;
}

function ownerText({ owner, since }: MissionBlocker): string {
  // Has to be an empty string, not null, when there is no agent: the result of the && below goes
  // straight into the template, which would print the word null.
  const agent = cleanText(owner?.agentId, 64);
  // An owner whose role reads as Planner, with agent a7, gives "Owner: Planner (a7)". An owner
  // without a readable role is "Unknown", which differs from having no owner at all.
  const who = owner ? `Owner: ${humanizeCode(owner.role) || "Unknown"}${agent && ` (${agent})`}` : "Owner unknown";
  const time = formatMissionTime(since);
  return time ? `${who} · since ${time}` : who;
}

export function MissionBlockers({ mission, actions }: PartProps & { actions: MissionDetailActions }) {
  if (mission.blockers.length === 0) return null;
  return (
    <Section title="Blockers" count={mission.blockers.length}>
      <ul className="items">
        {mission.blockers.map((blocker, index) => {
          // Used for the row and for the name of its task link, so links of blockers with
          // different codes can be told apart.
          const title = humanizeCode(blocker.code);
          const reason = cleanText(blocker.reason, 1000, true);
          return (
            <DetailItem
              key={index}
              icon={CircleMinus}
              tone="danger"
              title={title}
              tag={blocker.taskKey}
              end={blocker.category && humanizeCode(blocker.category)}
              task={{ id: blocker.taskId, name: `Open task for blocker ${title}`, actions }}
            >
              {reason && <span className="mission-said">{reason}</span>}
              {ownerText(blocker)}
            </DetailItem>
          );
        })}
      </ul>
    </Section>
  );
}

export function CriterionCoverageChip({ coverage }: { coverage: string }) {
  const { label, tone } = coverageInfo(coverage);
  return <StateLabel tone={tone}>{label}</StateLabel>;
}

export function MissionCriteria({ mission: { criteria } }: PartProps) {
  if (criteria.length === 0) return null;
  // Counted over the whole list: 2 met among 5 read "2 of 5 met". Section gets this as finished
  // text, where the other lists pass a number.
  const met = criteria.filter(isCriterionMet).length;
  return (
    <Section title="Success criteria" count={`${met} of ${criteria.length} met`}>
      <ul className="items">
        {criteria.map(({ text, coverage, requiresArtifact, artifactCount, taskIds }, index) => {
          // The chip looks up the same coverage code, so the icon and the chip cannot disagree in
          // tone.
          const { icon, tone } = coverageInfo(coverage);
          return (
            <DetailItem
              key={index}
              icon={icon}
              tone={tone}
              title={cleanText(text, 1000, true) || "Unnamed criterion"}
              end={<CriterionCoverageChip coverage={coverage} />}
            >
              {requiresArtifact && "Needs an artifact · "}
              {countText(artifactCount, "artifact")} · {countText(taskIds.length, "task")}
            </DetailItem>
          );
        })}
      </ul>
    </Section>
  );
}

/**
 * Kind and time stand below each text. An empty one is filtered out before the join, so no lone
 * dot is left.
 */
export function MissionConstraints({ mission: { constraints } }: PartProps) {
  if (constraints.length === 0) return null;
  return (
    <Section title="Constraints" count={constraints.length}>
      <ul className="items">
        {constraints.map(({ text, kind, createdAt }, index) => (
          <DetailItem key={index} icon={Milestone} title={cleanText(text, 1000, true)}>
            {[humanizeCode(kind), formatMissionTime(createdAt)].filter(Boolean).join(" · ")}
          </DetailItem>
        ))}
      </ul>
    </Section>
  );
}

export function MissionOutcome({ mission: { verification, approvalState, operatorSummary } }: PartProps) {
  // A verification with no evidence still shows its status and a count of 0; only a missing one
  // reads as not verified.
  const checked = verification
    ? `${humanizeCode(verification.status)} · ${countText(verification.evidenceCount, "evidence item")}`
    : "Not verified yet";
  // Tested after cleaning, so a summary of which nothing remains shows the hint instead of an
  // empty box.
  const summary = cleanText(operatorSummary, 2000, true);
  return (
    <Section title="Outcome">
      <dl className="words pairs">
        <dt>Verification</dt>
        <dd>{checked}</dd>
        <dt>Approval</dt>
        <dd>{humanizeCode(approvalState) || "None"}</dd>
      </dl>
      {summary ? (
        <div className="words mission-goal-text">{summary}</div>
      ) : (
        <div className="words meta">No operator summary yet. It is written when the mission finishes.</div>
      )}
    </Section>
  );
}
