import { buildSafeChatPrompt } from "@core";
import { handQuestionToAgent, ORCHESTRATOR_AGENT_SLUG } from "../../../channels";
import { type MissionProjection, missionStatusInfo } from "../mission";
import { missionTitle } from "../reading";

/** Leaves a question about the mission in a new chat with the orchestrator. False when that could not be done. */
export const askOssenAboutMission = (mission: MissionProjection): boolean =>
  handQuestionToAgent(
    ORCHESTRATOR_AGENT_SLUG,
    buildSafeChatPrompt({
      question: "Can you summarize where this mission stands and what I should do next?",
      blocks: [
        {
          label: "Mission",
          fields: [
            ["Title", missionTitle(mission)],
            ["Goal", mission.goal],
            ["Status", missionStatusInfo(mission.status, mission.terminal).label],
            ["Mission id", mission.id],
          ],
          caps: { Title: 120, Goal: 400, Status: 40, "Mission id": 40 },
        },
      ],
    }),
  );
