/*
 * Puts the routes of the engine's many parts onto one api by calling the register function that
 * each part exports. Most of these need only the api and the engine, so they sit in a list that is
 * walked from top to bottom; the two that also work with sockets are called by name afterwards.
 * Nothing is decided or stored here, and the modules are joined only through the api, sockets and
 * engine passed to them.
 */
import { registerConnections } from "./account/connections";
import { registerPersonalKeys } from "./account/personal-keys";
import { registerSavedItems } from "./account/saved-items";
import { registerSettings } from "./account/settings";
import { registerSignIn } from "./account/sign-in";
import { registerSlackSignIn } from "./account/slack-sign-in";
import { registerToolSignIn } from "./account/tool-sign-in";
import { registerWebPages } from "./account/web-pages";
import { registerWorkspaceMcp } from "./account/workspace-mcp";
import { registerActionControl } from "./agents/action-control-routes";
import { registerAgents } from "./agents/agent-routes";
import { registerApprovals } from "./agents/approval-routes";
import { registerGrants } from "./agents/grant-routes";
import { registerInstructionProposals } from "./agents/instruction-proposals";
import { registerTeamNotes } from "./agents/team-notes";
import { registerUiActions } from "./agents/ui-action-routes";
import { registerApps } from "./apps/app-routes";
import { registerAppRegistry } from "./apps/registry-routes";
import { registerAppSubmissions } from "./apps/submission-routes";
import { registerBoardAlerts } from "./boards/board-alerts";
import { registerTaskTalk } from "./boards/comment-routes";
import { registerTaskDecisions } from "./boards/decision-routes";
import { registerForms } from "./boards/form-routes";
import { registerMyWork } from "./boards/my-work";
import { registerSprints } from "./boards/sprint-routes";
import { registerBoards } from "./boards/task-routes";
import { registerTriage } from "./boards/triage-routes";
import { registerWorkload } from "./boards/workload-routes";
import { registerSlackBridges } from "./bridges/slack-routes";
import { registerTelegramBridges } from "./bridges/telegram-routes";
import { registerActivity } from "./channels/activity-routes";
import { registerChannels } from "./channels/channel-routes";
import { registerChannelSocket } from "./channels/channel-socket";
import { registerDigests } from "./channels/digests";
import { registerDirectMessages } from "./channels/direct-messages";
import { registerFiles } from "./channels/file-routes";
import { registerMembers } from "./channels/member-routes";
import { registerMessages } from "./channels/message-routes";
import { registerReadState } from "./channels/read-state";
import { registerSearch } from "./channels/search";
import { registerTaskRooms } from "./channels/task-rooms";
import { registerChat } from "./chats/chat-routes";
import { registerConversations } from "./chats/conversation-routes";
import { registerHomeConversations } from "./chats/home-conversation";
import { registerModels } from "./chats/models";
import { registerProjects } from "./chats/projects";
import { registerWorkObjects } from "./chats/work-objects";
import { registerCloudBrowsers } from "./cloud-browser/cloud-browser-routes";
import { registerAgentStudio } from "./console/agent-routes";
import { registerFigures } from "./console/figure-routes";
import { registerInbox } from "./console/inbox-routes";
import { registerProposals } from "./console/proposals";
import { registerAccounts } from "./console/user-routes";
import type { Api } from "./core/api";
import type { Sockets } from "./core/sockets";
import type { Engine } from "./engine";
import { registerBots } from "./external-agents/bot-routes";
import { registerChannelAgents } from "./external-agents/channel-agent-routes";
import { registerReplies } from "./external-agents/reply-routes";
import { registerFilesOfRuns } from "./files/file-routes";
import { registerHarness } from "./hosting/harness-routes";
import { registerMissions } from "./missions/mission-routes";
import { registerRepeats } from "./missions/repeat-routes";
import { registerPeople } from "./people/people-routes";
import { registerRuns } from "./runs/run-routes";
import { registerSteering } from "./runs/steering-routes";
import { registerChannelScheduledTasks } from "./schedules/channel-task-routes";
import { registerDutyReports } from "./schedules/duty-reports";
import { registerScheduledTasks } from "./schedules/task-routes";
import { registerCanvases } from "./tools/canvas-routes";
import { registerConfiguration } from "./tools/configuration-routes";
import { registerConnectors } from "./tools/connector-routes";
import { registerLists } from "./tools/list-routes";
import { registerMemory } from "./tools/memory-routes";
import { registerChannelTasks } from "./tools/task-routes";
import { registerTopics } from "./tools/topic-routes";
import { registerFlows } from "./workflows/flow-routes";
import { registerFlowRuns } from "./workflows/flow-run-routes";
import { registerHooks } from "./workflows/hook-routes";
import { registerTriggers } from "./workflows/trigger-routes";

/**
 * An import alone registers nothing: a new family needs an entry here too, or a call of its own
 * below. Without registerReplies, for example, ExternalAgents would still hand out its reply
 * addresses, but nothing in this list would add the route that they lead to. The type keeps out
 * functions that require a third argument, such as those that take sockets. It also accepts one
 * that returns a promise, as TypeScript allows that for void, but nobody would wait for it. The
 * functions run in the order written, so moving an entry changes the order in which routes are
 * added.
 */
const families: ((api: Api, engine: Engine) => void)[] = [
  registerSignIn,
  registerSlackSignIn,
  registerConnections,
  registerPersonalKeys,
  registerWorkspaceMcp,
  registerSavedItems,
  registerSettings,
  registerToolSignIn,
  registerWebPages,
  registerPeople,
  registerChannels,
  registerMembers,
  registerDirectMessages,
  registerMessages,
  registerFiles,
  registerReadState,
  registerActivity,
  registerSearch,
  registerDigests,
  registerTaskRooms,
  registerAgents,
  registerApprovals,
  registerGrants,
  registerActionControl,
  registerUiActions,
  registerTeamNotes,
  registerConversations,
  registerHomeConversations,
  registerInstructionProposals,
  registerProjects,
  registerModels,
  registerChat,
  registerWorkObjects,
  registerRuns,
  registerSteering,
  registerFilesOfRuns,
  registerScheduledTasks,
  registerChannelScheduledTasks,
  registerDutyReports,
  registerLists,
  registerConnectors,
  registerTelegramBridges,
  registerSlackBridges,
  registerChannelAgents,
  registerBots,
  registerReplies,
  registerCanvases,
  registerMemory,
  registerChannelTasks,
  registerTopics,
  registerConfiguration,
  registerBoards,
  registerBoardAlerts,
  registerTaskTalk,
  registerTaskDecisions,
  registerMyWork,
  registerWorkload,
  registerTriage,
  registerSprints,
  registerForms,
  registerMissions,
  registerRepeats,
  registerFlows,
  registerFlowRuns,
  registerTriggers,
  registerHooks,
  registerApps,
  registerAppRegistry,
  registerAppSubmissions,
  registerHarness,
  registerAgentStudio,
  registerAccounts,
  registerFigures,
  registerInbox,
  registerProposals,
];

/**
 * Meant to run once for each api, since a second call would hand the same api to all these
 * functions again. It answers nothing and catches nothing: an error in one function reaches the
 * caller and leaves the later ones uncalled, so the api is then only partly filled.
 */
export function registerFamilies(api: Api, sockets: Sockets, engine: Engine): void {
  // Runs without awaiting, so whatever a function adds before it returns is in place when the next
  // one starts.
  for (const register of families) register(api, engine);
  // Takes the sockets as its second argument, as does the call below. Neither fits the type of the
  // list, where the engine comes second, so both are called directly. They come after the loop, so
  // the listed families are registered by then.
  registerChannelSocket(api, sockets, engine);
  registerCloudBrowsers(api, sockets, engine);
}
