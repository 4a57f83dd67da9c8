/*
 * Asks the user to confirm a mission that an agent proposes, to run once or on a schedule. Whether
 * the proposal has a schedule decides the icon, the words and the request that confirming sends;
 * rejecting is the same for both. ProposalFrame hands back the phase that results, and a created
 * mission is announced and then shown by its own card in the same place.
 */
import { Button } from "@core";
import { Repeat, Target } from "lucide-react";
import { cleanText } from "../mission";
import { acceptDelegationProposal, announceMissionLinked, rejectMissionProposal } from "../proposals/create-mission";
import type { MissionDelegationProposal } from "../proposals/parse-proposals";
import { acceptScheduleProposal } from "../repeats/schedule-requests";
import { formatMissionScheduleTime, scheduleCadenceLabel } from "../repeats/schedule-texts";
import { MissionCardLoader, openMission } from "./mission-card";
import { MissionPlanTaskList, TextList } from "./mission-plan-task-list";
import { ProposalFrame } from "./proposal-frame";
import { initialPhase, MISSION_DECISION_TEXTS } from "./proposal-phase";

/**
 * Joins the cadence with the first run, which is told in the schedule's own timezone. Without a
 * next run only the cadence is shown.
 */
function cadenceText(schedule: NonNullable<MissionDelegationProposal["schedule"]>): string {
  const { nextRunAt, timezone } = schedule;
  const first = nextRunAt ? ` · first run ${formatMissionScheduleTime(nextRunAt, timezone)}` : "";
  return scheduleCadenceLabel(schedule) + first;
}

/** A mission that an agent would begin. */
export function MissionProposalCard({ proposal }: { proposal: MissionDelegationProposal }) {
  const { id, title, goal, successCriteria, constraints, tasks, schedule } = proposal;
  // Either request is called with the proposal's id alone; the texts shown below are not passed
  // along.
  const accept = schedule ? acceptScheduleProposal : acceptDelegationProposal;
  return (
    <ProposalFrame
      name="Mission proposal"
      icon={schedule ? Repeat : Target}
      heading={schedule ? "Repeat this mission?" : "Start this mission?"}
      remark={
        schedule
          ? "Proposed by the agent · agent text. Nothing is scheduled until you confirm. A new mission is created at each run and you complete each one yourself."
          : "Proposed by the agent · agent text. Nothing is created until you confirm."
      }
      proposal={proposal}
      confirmLabel={schedule ? "Confirm repeat" : "Confirm"}
      begin={() => initialPhase(proposal, MISSION_DECISION_TEXTS)}
      decide={(action) => (action === "confirm" ? accept(id) : rejectMissionProposal(id))}
      onDecided={(phase) => phase.kind === "created" && announceMissionLinked()}
      after={(phase) => {
        // The mission is loaded anew by its id, so the card shows its real state and not the
        // proposed words.
        if (phase.kind === "created") return <MissionCardLoader missionId={phase.missionId} />;
        // When the outcome is unknown the mission may or may not exist, so the user gets a way to
        // look instead of a card. Other phases give false, which renders nothing.
        return phase.kind === "unknown" && <Button onClick={() => openMission("")}>Check Missions</Button>;
      }}
    >
      {schedule && <p>{cadenceText(schedule)}</p>}
      {title && <b className="proposal-title cut">{cleanText(title, 300)}</b>}
      <div className="ask-text">{cleanText(goal, 4000, true)}</div>
      <ProposedTexts name="Success criteria" texts={successCriteria} max={500} />
      <ProposedTexts name="Constraints" texts={constraints} max={2000} />
      <MissionPlanTaskList tasks={tasks} />
    </ProposalFrame>
  );
}

/**
 * Leaves out the heading too when there are no texts. The limit differs by use: 500 for a success
 * criterion, 2000 for a constraint.
 */
const ProposedTexts = ({ name, texts, max }: { name: string; texts: readonly string[]; max: number }) =>
  texts.length > 0 && (
    <div className="proposed">
      <h4>{name}</h4>
      <TextList texts={texts} max={max} />
    </div>
  );
