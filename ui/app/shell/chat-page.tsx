/*
 * Wires features into each other's slots and then draws the main screen in one of two looks. The
 * page gathers agents, unread counts and the chosen look from hooks, and hands the same set of
 * props to whichever shell is drawn. Each shell also gets a callback that switches to the other
 * look.
 */
import { latePart, PageSpinner, useLoaded, useUiMode } from "@core";
import { useParams } from "react-router";
import { appSlot, missionSlot } from "../../agents";
import { appParts } from "../../apps";
import { automationSlot, CHANNELS, channelCodeSlot, DIRECT_MESSAGES, taskRoomSlot } from "../../channels";
import { ChannelCodePane, ChannelRepoChip } from "../../code";
import { missionParts, WORK_PAGES } from "../../work";
import { useAgents } from "./model/use-agents";
import { useUnreadCounts } from "./model/use-unread-counts";
import { NewLookShell } from "./new-look/new-look-shell";

// The slots are filled while this module loads, before ChatPage can render, so what reads them
// during a render finds them set.
missionSlot.parts = missionParts;
appSlot.parts = appParts;
channelCodeSlot.Pane = ChannelCodePane;
channelCodeSlot.Chip = ChannelRepoChip;
// The two work pages come in through dynamic imports, so filling these slots does not by itself
// need their code.
automationSlot.Dialog = latePart(() => WORK_PAGES.automation().then((module) => module.AutomateEventDialog));
taskRoomSlot.Panel = latePart(() => WORK_PAGES.taskRooms().then((module) => module.TaskRoomPanel));

const Loading = () => <PageSpinner>Loading...</PageSpinner>;

/**
 * The classic look is a late part with the spinner in its place meanwhile; the new look is
 * imported with the page.
 */
const ClassicShell = latePart(
  () => import("./classic/classic-shell").then((module) => module.ClassicShell),
  <Loading />,
);

/** The main screen, in the look that the user has chosen. */
export function ChatPage() {
  const [mode, setMode] = useUiMode();
  // Undefined when the route names no agent.
  const { agentId } = useParams();
  const { agents, activeAgent, setActiveAgent, updateAgent, loading, agentList } = useAgents(agentId);
  const { channelUnreads, activityUnread, markChannelRead } = useUnreadCounts();
  // The shell shows them. They are asked for together with the agents, for which it waits.
  useLoaded("all", CHANNELS);
  // These hooks must stay above the early return below, since React needs the same hooks in the
  // same order on every render.
  useLoaded("all", DIRECT_MESSAGES);

  // The classic look has nothing to show without an agent.
  if (loading || (agentList.isAwaited && mode === "classic")) return <Loading />;
  // Both looks take these props, so switching the look keeps the active agent and the counts,
  // which live in this component.
  const shared = {
    agents,
    activeAgent,
    onAgentSelect: setActiveAgent,
    onAgentUpdated: updateAgent,
    agentList,
    channelUnreads,
    activityUnread,
    onChannelRead: markChannelRead,
  };
  if (mode === "new") return <NewLookShell {...shared} onSwitchClassic={() => setMode("classic")} />;
  return <ClassicShell {...shared} onSwitchNew={() => setMode("new")} />;
}
