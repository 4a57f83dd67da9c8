/*
 * Lists the console's pages in one ordered table, from which console-nav-groups builds the
 * navigation while it is being loaded. Each record pairs an address and a title with one of three
 * endings: a loader, a sentence about a page still to come, or the mark of an address outside the
 * console. Loaders are functions, so reading the table imports no page. The badges come straight
 * from nav/live-badges, because the index of nav loads console-nav-groups, which needs this table
 * already filled; going through the index would close a cycle.
 */
import {
  AlarmClock,
  Blocks,
  Bot,
  Brain,
  Cable,
  ChartLine,
  ClipboardCheck,
  ClipboardList,
  Fence,
  GitFork,
  Globe,
  GraduationCap,
  Hash,
  History,
  IdCard,
  Inbox,
  IterationCw,
  LayoutDashboard,
  LayoutGrid,
  LayoutTemplate,
  Library,
  ListChecks,
  ListFilter,
  ListTodo,
  type LucideIcon,
  MessageSquare,
  MessagesSquare,
  Monitor,
  MousePointerClick,
  PackageCheck,
  Play,
  Plug,
  Plus,
  Radar,
  Route,
  Scale,
  ScrollText,
  Server,
  Settings,
  ShieldCheck,
  Split,
  SquareKanban,
  Store,
  Users,
  UsersRound,
  Waypoints,
  Webhook,
  Workflow,
  Wrench,
} from "lucide-react";
import type { ComponentType } from "react";
import { type CrewlineTab, WORK_PAGES } from "../work";
import { ProposedBotsBadge, UnseenRunsBadge } from "./nav/live-badges";

/**
 * A page of the console: everything that its address, the navigation, the palette and the search need to know of it.
 * Only administrators see it.
 */
export type ConsoleRecord = {
  /** Its address; a segment with a colon is a parameter. */
  path: string;
  /**
   * Becomes the label of the row in the navigation. NavGroups makes its React key from path and
   * label, so two records of one group must not share both.
   */
  title: string;
  /** A page without one is in no navigation: others lead there. */
  icon?: LucideIcon;
  /** What else people may type when they look for it. */
  words?: string;
  /** A count at the end of its row in the navigation. */
  Badge?: ComponentType;
} & (
  | { load: () => Promise<ComponentType> }
  /** It is not there yet; the sentence says what people will find. `inActivity`: until then, that waits in the activity. */
  | { coming: string; inActivity?: boolean }
  /** The address belongs to the rest of the program, and everybody may go there. */
  | { isOutside: true }
);

/**
 * The title does more than head the rows: mergeAppNavItems compares it letter for letter with the
 * section that an app names. An app with the section "Data" comes after that group's pages, while
 * "data" finds no match and lands in "Apps" at the end. Renaming a group therefore moves its apps.
 * Titles must be unique, since two equal ones would both receive the same app and share a React
 * key.
 */
export interface ConsoleRecordGroup {
  /** Empty for the first group, which stands without a heading. */
  title: string;
  /**
   * Rows follow this order, and records without an icon get none: "Data" has three pages but two
   * rows. A row navigates to its path as it stands, so a path with a parameter must go without an
   * icon, or a click would lead to a literal ":convId". isNavItemActive matches by prefix except
   * for the paths it names; "/console" is one of them, as its row would otherwise be marked on
   * every page below it.
   */
  pages: readonly ConsoleRecord[];
}

/**
 * Makes the loader for one Crewline tab. Calling crewlinePage("triage") in the table only
 * remembers the tab; WORK_PAGES.boards() runs when the returned function is called. The tab need
 * not match the address: "/console/crewline/agile" passes "sprints".
 */
const crewlinePage = (tab: CrewlineTab) => () => WORK_PAGES.boards().then((module) => module.crewlinePageAlone(tab));

/** The whole console, in the order of its navigation. */
export const CONSOLE_PAGES: readonly ConsoleRecordGroup[] = [
  {
    title: "",
    pages: [
      {
        path: "/console",
        title: "Dashboard",
        icon: LayoutDashboard,
        // A loader has to resolve to the component itself, not to its module, so the named export
        // is picked here. The import path is a literal, which lets a bundler split the page off.
        load: () => import("./dashboard/console-page").then((module) => module.ConsolePage),
      },
    ],
  },
  {
    title: "Crewline",
    pages: [
      { path: "/console/crewline/my", title: "My Tasks", icon: ListChecks, load: crewlinePage("my") },
      { path: "/console/crewline", title: "Board", icon: SquareKanban, load: crewlinePage("board") },
      { path: "/console/crewline/triage", title: "Triage", icon: ListFilter, load: crewlinePage("triage") },
      { path: "/console/crewline/workload", title: "Workload", icon: Scale, load: crewlinePage("workload") },
      { path: "/console/crewline/agile", title: "Sprints", icon: IterationCw, load: crewlinePage("sprints") },
      { path: "/console/crewline/forms", title: "Forms", icon: ClipboardList, load: crewlinePage("forms") },
    ],
  },
  {
    title: "Agents",
    pages: [
      {
        path: "/console/agents",
        title: "All Agents",
        icon: Bot,
        // The row of this page stays marked at "/console/agents/7", but not at
        // "/console/agents/new", which has a row of its own; isNavItemActive keeps a separate case
        // for that.
        load: () => import("./agents/agents-page").then((module) => module.AgentsPage),
      },
      {
        path: "/console/groups",
        title: "Groups",
        icon: UsersRound,
        coming: "People and agents that are addressed together.",
      },
      {
        path: "/console/agents/new",
        title: "New Agent",
        icon: Plus,
        coming: "Where an agent gets its name, model, instructions and tools.",
      },
      {
        path: "/console/memory",
        title: "Memory",
        icon: Brain,
        coming: "What the agents remember, to read and to correct.",
      },
      { path: "/chat", title: "Chat", icon: MessageSquare, isOutside: true },
      {
        path: "/console/agents/new-bot",
        title: "New Teammate",
        coming: "Where an agent joins the team as a member of its own.",
      },
      {
        path: "/console/agents/drafts",
        title: "Proposed Teammates",
        coming: "Teammates that agents propose and you decide on.",
      },
      { path: "/console/agents/:id", title: "Agent", coming: "An agent's model, instructions, tools and tests." },
      { path: "/console/agents/:id/cockpit", title: "Teammate", coming: "What a teammate does, may do and has done." },
    ],
  },
  {
    title: "Tools & Skills",
    pages: [
      {
        path: "/console/tools",
        title: "Tool Builder",
        icon: Wrench,
        coming: "Where agents get tools of your own making.",
      },
      {
        path: "/console/skills",
        title: "Skills",
        icon: GraduationCap,
        coming: "Instructions that several agents share.",
      },
      {
        path: "/console/reasoning",
        title: "Reasoning",
        icon: Waypoints,
        coming: "How agents think before they answer.",
      },
      {
        path: "/console/browser-use",
        title: "Browser Use",
        icon: Globe,
        coming: "The browser sessions that agents ran.",
      },
      {
        path: "/console/computer-use",
        title: "Computer Use",
        icon: Monitor,
        coming: "What agents may do on a computer.",
      },
    ],
  },
  {
    title: "Data",
    pages: [
      {
        path: "/console/conversations",
        title: "Conversations",
        icon: MessagesSquare,
        coming: "The conversations that people had with agents.",
      },
      {
        path: "/console/knowledge",
        title: "Knowledge",
        icon: Library,
        coming: "The documents in which agents look things up.",
      },
      {
        path: "/console/conversations/:convId",
        title: "Conversation",
        coming: "One conversation with an agent, message by message.",
      },
    ],
  },
  {
    title: "Quality",
    pages: [
      {
        path: "/console/ab-tests",
        title: "A/B Tests",
        icon: Split,
        coming: "Two versions of an agent, measured against each other.",
      },
      {
        path: "/console/eval",
        title: "Eval",
        icon: ClipboardCheck,
        coming: "How well agents answer a fixed set of questions.",
      },
      {
        path: "/console/approvals",
        title: "Approvals",
        icon: ShieldCheck,
        coming: "Actions of agents that wait for a yes or a no.",
        inActivity: true,
      },
      {
        path: "/console/inbox",
        title: "Inbox",
        icon: Inbox,
        Badge: ProposedBotsBadge,
        coming: "The questions and approvals on which agents stand still.",
        inActivity: true,
      },
    ],
  },
  {
    title: "Orchestration",
    pages: [
      {
        path: "/console/workflows",
        title: "Workflows",
        icon: Workflow,
        words: "flows automation schedules triggers",
        // The list and the editor at "/console/workflows/:id" both come from
        // WORK_PAGES.workflows() and differ in the export they pick.
        load: () => WORK_PAGES.workflows().then((module) => module.WorkflowsPage),
      },
      {
        path: "/console/orchestration/ui-actions",
        title: "UI Actions",
        icon: MousePointerClick,
        coming: "What agents asked people to do on their screens.",
      },
      {
        path: "/console/orchestration/delegation",
        title: "Delegation",
        icon: GitFork,
        coming: "Which agent may hand work to which.",
      },
      {
        path: "/console/orchestration/tasks",
        title: "Tasks",
        icon: ListTodo,
        coming: "The tasks that agents gave each other.",
      },
      {
        path: "/console/workflows/:id",
        title: "Workflow",
        // Without an icon this page has no row, yet "/console/workflows/12" starts with
        // "/console/workflows", so the row "Workflows" stays marked while a flow is open.
        load: () => WORK_PAGES.workflows().then((module) => module.FlowEditorPage),
      },
    ],
  },
  {
    title: "Monitoring",
    pages: [
      {
        path: "/console/traces",
        title: "Traces",
        icon: Route,
        coming: "Each step of an agent's run, with its time and cost.",
      },
      {
        path: "/console/runs",
        title: "Runs",
        icon: Play,
        Badge: UnseenRunsBadge,
        coming: "The agents' runs, the newest first.",
      },
      {
        path: "/console/fleet-ops",
        title: "Fleet Ops",
        icon: Radar,
        coming: "All agents at work, and what holds them up.",
      },
      { path: "/console/analytics", title: "Analytics", icon: ChartLine, coming: "Use, cost and speed over time." },
      {
        path: "/console/audit-logs",
        title: "Audit Logs",
        icon: ScrollText,
        coming: "Who changed what in the workspace.",
      },
      {
        path: "/console/runs/:traceId",
        title: "Run",
        // A single run has its page although the list at "/console/runs" is still to come. That
        // list has no inActivity, so console-nav-groups leaves out its badge; "Inbox" is also to
        // come, but sets inActivity and keeps its count.
        load: () => WORK_PAGES.runs().then((module) => module.RunDetailPage),
      },
    ],
  },
  {
    title: "System",
    pages: [
      {
        path: "/console/system/harness",
        title: "Harness",
        icon: Cable,
        coming: "The programs that run agents on people's own machines.",
      },
      {
        path: "/console/system/environments",
        title: "Environments",
        icon: Server,
        coming: "The machines that the workspace keeps for agents.",
      },
      {
        path: "/console/system/registry",
        title: "Agent Registry",
        icon: IdCard,
        coming: "Agents of other makers that may work here.",
      },
    ],
  },
  {
    title: "Configuration",
    pages: [
      { path: "/console/templates", title: "Templates", icon: LayoutTemplate, coming: "Agents to start from." },
      {
        path: "/console/webhooks",
        title: "Webhooks",
        icon: Webhook,
        coming: "Addresses that hear of what happens here.",
      },
      { path: "/console/guardrails", title: "Guardrails", icon: Fence, coming: "What agents must never do or say." },
      {
        path: "/console/mcp-servers",
        title: "MCP Servers",
        icon: Plug,
        coming: "The servers from which agents take their tools.",
      },
      {
        path: "/console/users",
        title: "Users",
        icon: Users,
        words: "accounts people roles passwords",
        // Destructuring in the parameter gives the same as module.UsersPage: the component, as
        // load demands.
        load: () => import("./users/users-page").then(({ UsersPage }) => UsersPage),
      },
      {
        path: "/console/channels",
        title: "Channels",
        icon: Hash,
        coming: "Every channel, with its members and agents.",
      },
      {
        path: "/console/proactive",
        title: "Proactive",
        icon: AlarmClock,
        coming: "When agents speak up without being asked.",
      },
      { path: "/console/changelog", title: "Changelog", icon: History, coming: "What is new in the program." },
      {
        path: "/console/settings",
        title: "Settings",
        icon: Settings,
        coming: "Keys, models and limits of the workspace.",
      },
    ],
  },
  {
    title: "Marketplace",
    pages: [
      { path: "/library?view=store", title: "Store", icon: Store, isOutside: true },
      {
        path: "/console/apps",
        title: "Apps",
        icon: LayoutGrid,
        // The row is also marked at "/console/apps/external-bots", which has none of its own, but
        // not at "/console/app-submissions", which does not start with "/console/apps".
        load: () => import("./apps/apps-page").then((module) => module.AppsPage),
      },
      {
        path: "/console/app-submissions",
        title: "Submissions",
        icon: PackageCheck,
        // Has a module of its own beside the list of apps, so each of the two loaders imports just
        // the page it needs.
        load: () => import("./apps/app-submissions-page").then((module) => module.AppSubmissionsPage),
      },
      {
        path: "/console/mcp-registry",
        title: "MCP Registry",
        icon: Blocks,
        coming: "Tool servers that run in containers.",
      },
      {
        path: "/console/apps/external-bots",
        title: "External Bots",
        coming: "Bots that run elsewhere and answer here.",
      },
      {
        path: "/apps/:appId",
        title: "App",
        // Must keep the shape of the path that mergeAppNavItems builds: an app with the id "notes"
        // gets a row to "/apps/notes", which this pattern matches with appId "notes". Changing one
        // without the other would break those rows. It has no icon because the rows come from the
        // apps, one for each.
        load: () => import("./apps/app-page").then((module) => module.AppPage),
      },
    ],
  },
];
