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

export interface ConsoleNavItem {
  label: string;
  /** A route of the main window. */
  path: string;
  icon: LucideIcon;
  /** Only apps bring one. */
  badge?: string;
}

export interface ConsoleNavGroup {
  /** Empty for the first group, which stands without a heading. */
  title: string;
  items: readonly ConsoleNavItem[];
}

const group = (title: string, ...items: [label: string, path: string, icon: LucideIcon][]): ConsoleNavGroup => ({
  title,
  items: items.map(([label, path, icon]) => ({ label, path, icon })),
});

/** Where an administrator can go. The console's navigation and the search are made from it, with what apps add. */
export const CONSOLE_NAV_GROUPS: readonly ConsoleNavGroup[] = [
  group("", ["Dashboard", "/console", LayoutDashboard]),
  group(
    "Crewline",
    ["My Tasks", "/console/crewline/my", ListChecks],
    ["Board", "/console/crewline", SquareKanban],
    ["Triage", "/console/crewline/triage", ListFilter],
    ["Workload", "/console/crewline/workload", Scale],
    ["Sprints", "/console/crewline/agile", IterationCw],
    ["Forms", "/console/crewline/forms", ClipboardList],
  ),
  group(
    "Agents",
    ["All Agents", "/console/agents", Bot],
    ["Groups", "/console/groups", UsersRound],
    ["New Agent", "/console/agents/new", Plus],
    ["Memory", "/console/memory", Brain],
    ["Chat", "/chat", MessageSquare],
  ),
  group(
    "Tools & Skills",
    ["Tool Builder", "/console/tools", Wrench],
    ["Skills", "/console/skills", GraduationCap],
    ["Reasoning", "/console/reasoning", Waypoints],
    ["Browser Use", "/console/browser-use", Globe],
    ["Computer Use", "/console/computer-use", Monitor],
  ),
  group(
    "Data",
    ["Conversations", "/console/conversations", MessagesSquare],
    ["Knowledge", "/console/knowledge", Library],
  ),
  group(
    "Quality",
    ["A/B Tests", "/console/ab-tests", Split],
    ["Eval", "/console/eval", ClipboardCheck],
    ["Approvals", "/console/approvals", ShieldCheck],
    ["Inbox", "/console/inbox", Inbox],
  ),
  group(
    "Orchestration",
    ["Workflows", "/console/workflows", Workflow],
    ["UI Actions", "/console/orchestration/ui-actions", MousePointerClick],
    ["Delegation", "/console/orchestration/delegation", GitFork],
    ["Tasks", "/console/orchestration/tasks", ListTodo],
  ),
  group(
    "Monitoring",
    ["Traces", "/console/traces", Route],
    ["Runs", "/console/runs", Play],
    ["Fleet Ops", "/console/fleet-ops", Radar],
    ["Analytics", "/console/analytics", ChartLine],
    ["Audit Logs", "/console/audit-logs", ScrollText],
  ),
  group(
    "System",
    ["Harness", "/console/system/harness", Cable],
    ["Environments", "/console/system/environments", Server],
    ["Agent Registry", "/console/system/registry", IdCard],
  ),
  group(
    "Configuration",
    ["Templates", "/console/templates", LayoutTemplate],
    ["Webhooks", "/console/webhooks", Webhook],
    ["Guardrails", "/console/guardrails", Fence],
    ["MCP Servers", "/console/mcp-servers", Plug],
    ["Users", "/console/users", Users],
    ["Channels", "/console/channels", Hash],
    ["Proactive", "/console/proactive", AlarmClock],
    ["Changelog", "/console/changelog", History],
    ["Settings", "/console/settings", Settings],
  ),
  group(
    "Marketplace",
    ["Store", "/library?view=store", Store],
    ["Apps", "/console/apps", LayoutGrid],
    ["Submissions", "/console/app-submissions", PackageCheck],
    ["MCP Registry", "/console/mcp-registry", Blocks],
  ),
];
