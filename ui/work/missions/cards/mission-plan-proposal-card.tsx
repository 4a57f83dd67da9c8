/*
 * Asks the user to confirm or reject tasks that an agent proposes for a mission that already
 * exists. The card supplies the words, the two requests and the button that follows, while
 * ProposalFrame is given these as begin, decide and after. Both requests are called with the
 * mission's id and the proposal's id, and not with the tasks shown.
 */
import { Button } from "@core";
import { ListPlus } from "lucide-react";
import { cleanText } from "../mission";
import { confirmMissionPlanProposal, rejectMissionPlanProposal } from "../proposals/create-mission";
import type { MissionPlanProposal } from "../proposals/parse-proposals";
import { openMission } from "./mission-card";
import { MissionPlanTaskList } from "./mission-plan-task-list";
import { ProposalFrame } from "./proposal-frame";
import { initialPhase, MISSION_PLAN_DECISION_TEXTS } from "./proposal-phase";

/** Tasks that an agent would add to a mission. */
export function MissionPlanProposalCard({ proposal }: { proposal: MissionPlanProposal }) {
  const { id, missionId, title, tasks } = proposal;
  // The way to the mission is offered after "created" and also after "unknown", where the user has
  // to look for themselves whether the tasks have arrived. After any other phase nothing is added.
  return (
    <ProposalFrame
      name="Mission plan"
      icon={ListPlus}
      heading="Add these tasks to the mission?"
      remark="Proposed by the agent · agent text. Nothing is created until you confirm."
      proposal={proposal}
      confirmLabel="Confirm"
      begin={() => initialPhase(proposal, MISSION_PLAN_DECISION_TEXTS)}
      decide={(action) =>
        (action === "confirm" ? confirmMissionPlanProposal : rejectMissionPlanProposal)(missionId, id)
      }
      after={(phase) =>
        (phase.kind === "created" || phase.kind === "unknown") && (
          <Button onClick={() => openMission(missionId)}>Open mission</Button>
        )
      }
    >
      {title && <b className="proposal-title cut">{cleanText(title, 300)}</b>}
      <MissionPlanTaskList tasks={tasks} />
    </ProposalFrame>
  );
}
