import { IS_DEVELOPMENT, LoginGate, latePart, PageSpinner, SkinnedHost } from "@core";
import { Navigate, type RouteObject, useParams, useRoutes } from "react-router";
import { PERSONAL_PAGES } from "../../personal";
import { ChatSlugRedirect } from "./chat-slug-redirect";
import { ComingScreen } from "./coming-screen";

/** The screen that nearly everybody sees first. */
export const ChatPage = latePart(() => import("../shell/chat-page").then((module) => module.ChatPage), <PageSpinner />);
const ConsoleFrame = latePart(() => import("./console-frame").then((module) => module.ConsoleFrame), <PageSpinner />);

const LaterHost = latePart(() => PERSONAL_PAGES.later().then((module) => module.LaterHost), <PageSpinner />);
const ChannelDirectoryHost = latePart(
  () => PERSONAL_PAGES.directory().then((module) => module.ChannelDirectoryHost),
  <PageSpinner />,
);
const PeopleDirectoryHost = latePart(
  () => PERSONAL_PAGES.directory().then((module) => module.PeopleDirectoryHost),
  <PageSpinner />,
);
const FilesHost = latePart(() => PERSONAL_PAGES.files().then((module) => module.FilesHost), <PageSpinner />);

const coming = (path: string, title: string, sentence: string): RouteObject => ({
  path,
  element: <ComingScreen title={title}>{sentence}</ComingScreen>,
});

/** The same for a screen that stands in a host of its own. */
const comingAlone = (path: string, host: string, title: string, sentence: string): RouteObject => ({
  path,
  element: (
    <SkinnedHost name={host}>
      <ComingScreen title={title}>{sentence}</ComingScreen>
    </SkinnedHost>
  ),
});

const redirect = (path: string, to: string): RouteObject => ({ path, element: <Navigate to={to} replace /> });

function MissionsHost() {
  const { id } = useParams();
  return (
    <SkinnedHost name="missions-host">
      <ComingScreen title={id ? "Mission" : "Missions"}>
        Goals that agents pursue for you, with their plan and what waits for your answer.
      </ComingScreen>
    </SkinnedHost>
  );
}

/** Only administrators get here. The frame, and with it the gate, stays while they move from screen to screen. */
const CONSOLE_ROUTES: RouteObject[] = [
  coming("/console", "Dashboard", "How busy the agents are, what they cost and what needs a look."),

  coming("/console/crewline", "Board", "The team's tasks in lanes, from the backlog to done."),
  coming("/console/crewline/triage", "Triage", "New tasks that nobody has looked at."),
  coming("/console/crewline/workload", "Workload", "Who has how much on the table."),
  coming("/console/crewline/agile", "Sprints", "What the team takes on next, and how far it has come."),
  coming("/console/crewline/forms", "Forms", "Forms through which others hand in tasks."),
  coming("/console/crewline/my", "My Tasks", "The tasks that are yours."),

  coming("/console/agents", "All Agents", "Every agent of the workspace, with its model and state."),
  coming("/console/agents/new", "New Agent", "Where an agent gets its name, model, instructions and tools."),
  coming("/console/agents/new-bot", "New Teammate", "Where an agent joins the team as a member of its own."),
  coming("/console/agents/drafts", "Proposed Teammates", "Teammates that agents propose and you decide on."),
  coming("/console/agents/:id", "Agent", "An agent's model, instructions, tools and tests."),
  coming("/console/agents/:id/cockpit", "Teammate", "What a teammate does, may do and has done."),
  coming("/console/memory", "Memory", "What the agents remember, to read and to correct."),

  coming("/console/tools", "Tool Builder", "Where agents get tools of your own making."),
  coming("/console/skills", "Skills", "Instructions that several agents share."),
  coming("/console/reasoning", "Reasoning", "How agents think before they answer."),
  coming("/console/browser-use", "Browser Use", "The browser sessions that agents ran."),
  coming("/console/computer-use", "Computer Use", "What agents may do on a computer."),

  coming("/console/conversations", "Conversations", "The conversations that people had with agents."),
  coming("/console/conversations/:convId", "Conversation", "One conversation with an agent, message by message."),
  coming("/console/knowledge", "Knowledge", "The documents in which agents look things up."),

  coming("/console/ab-tests", "A/B Tests", "Two versions of an agent, measured against each other."),
  coming("/console/eval", "Eval", "How well agents answer a fixed set of questions."),
  coming("/console/approvals", "Approvals", "Actions of agents that wait for a yes or a no."),
  coming("/console/inbox", "Inbox", "Everything in which an agent waits for a person."),

  coming("/console/workflows", "Workflows", "Steps that run in order, by hand or by themselves."),
  coming("/console/workflows/:id", "Workflow", "One workflow's steps, and how they hang together."),
  coming("/console/orchestration/ui-actions", "UI Actions", "What agents asked people to do on their screens."),
  coming("/console/orchestration/delegation", "Delegation", "Which agent may hand work to which."),
  coming("/console/orchestration/tasks", "Tasks", "The tasks that agents gave each other."),

  coming("/console/traces", "Traces", "Each step of an agent's run, with its time and cost."),
  coming("/console/runs", "Runs", "The agents' runs, the newest first."),
  coming("/console/runs/:traceId", "Run", "What an agent did in one run, step by step."),
  coming("/console/fleet-ops", "Fleet Ops", "All agents at work, and what holds them up."),
  coming("/console/analytics", "Analytics", "Use, cost and speed over time."),
  coming("/console/audit-logs", "Audit Logs", "Who changed what in the workspace."),

  coming("/console/system/harness", "Harness", "The programs that run agents on people's own machines."),
  coming("/console/system/environments", "Environments", "The machines that the workspace keeps for agents."),
  coming("/console/system/registry", "Agent Registry", "Agents of other makers that may work here."),

  coming("/console/templates", "Templates", "Agents to start from."),
  coming("/console/webhooks", "Webhooks", "Addresses that hear of what happens here."),
  coming("/console/guardrails", "Guardrails", "What agents must never do or say."),
  coming("/console/mcp-servers", "MCP Servers", "The servers from which agents take their tools."),
  coming("/console/users", "Users", "The people of the workspace and their rights."),
  coming("/console/groups", "Groups", "People and agents that are addressed together."),
  coming("/console/channels", "Channels", "Every channel, with its members and agents."),
  coming("/console/proactive", "Proactive", "When agents speak up without being asked."),
  coming("/console/changelog", "Changelog", "What is new in the program."),
  coming("/console/settings", "Settings", "Keys, models and limits of the workspace."),

  coming("/console/apps", "Apps", "The apps that the workspace has installed."),
  coming("/console/apps/external-bots", "External Bots", "Bots that run elsewhere and answer here."),
  coming("/console/app-submissions", "Submissions", "Apps that wait to be let into the store."),
  coming("/console/mcp-registry", "MCP Registry", "Tool servers that run in containers."),
  coming("/apps/:appId", "App", "An installed app, in a screen of its own."),
];

function piecesRoute(): RouteObject {
  const PiecesPage = latePart(() => import("../../core/look/pieces-page").then((module) => module.PiecesPage));
  return { path: "/pieces", element: <PiecesPage /> };
}

/** Every address of the main window. A more exact path wins, whatever the order. */
export const APP_ROUTES: RouteObject[] = [
  redirect("/", "/chat"),
  { element: <ConsoleFrame />, children: CONSOLE_ROUTES },
  comingAlone("/apps/build", "bld-host", "App Builder", "Where you put an app together out of agents and tools."),
  comingAlone("/library", "lib-host", "Library", "Apps, plug-ins, skills and connections to add to your agents."),
  redirect("/console/marketplace", "/library?view=store"),
  redirect("/console/marketplace/agent-plugins", "/library?kind=plugin&source=agent-mcp-tools"),
  { path: "/later", element: <LaterHost /> },
  comingAlone("/scheduled", "later-host", "Scheduled", "Recurring tasks, reminders and their runs."),
  { path: "/directory/channels", element: <ChannelDirectoryHost /> },
  { path: "/directory/people", element: <PeopleDirectoryHost /> },
  { path: "/files", element: <FilesHost /> },
  { path: "/missions", element: <MissionsHost /> },
  { path: "/missions/:id", element: <MissionsHost /> },
  comingAlone("/runs/:traceId", "run-host", "Run", "What an agent did in one run, step by step."),
  {
    path: "/chat",
    element: (
      <LoginGate>
        <ChatPage />
      </LoginGate>
    ),
  },
  { path: "/chat/:slug", element: <ChatSlugRedirect /> },
  ...(IS_DEVELOPMENT ? [piecesRoute()] : []),
];

export const AppRoutes = () => useRoutes(APP_ROUTES);
