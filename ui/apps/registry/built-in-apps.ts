import type { AppAgent, AppManifest } from "./app-manifest";

const ours = {
  version: "1.0.0",
  source: "builtin",
  publisher: { id: "tamberlyn", verified: true, verificationSource: "host-builtin" },
  mcpServers: [],
  scopes: [],
  egress: [],
  connection: { kind: "none" },
  commands: [],
  blockTypes: [],
  surface: null,
} as const;

/** A tool that the window shows in a panel of its own, and the agent that knows it. */
const toolApp = (
  id: string,
  name: string,
  icon: string,
  description: string,
  agent: Required<AppAgent>,
): AppManifest => ({
  ...ours,
  ...{ id, name, description, agents: [agent] },
  rail: [{ id: `${id}:home`, title: name, path: `/apps/${id}`, icon }],
});

const agent = (externalId: string, name: string, description: string) => ({ externalId, name, description });

export const HESTOMAR: AppManifest = {
  ...toolApp(
    "hestomar",
    "Hestomar",
    "Fingerprint",
    "Browser profiles on this computer.",
    agent("operator", "Profile keeper", "Works with the browser profiles"),
  ),
  connection: { kind: "local-tunnel" },
  mcpServers: [
    {
      id: "hestomar",
      perInstall: true,
      // The first three only read; the others ask for leave each time.
      toolFilter: ["list_profiles", "get_profile", "list_browsers", "launch_profile", "stop_profile"],
    },
  ],
};

/** The apps that come with this program. Only these may show a widget in a conversation. */
export const BUILT_IN_APPS: readonly AppManifest[] = [
  {
    ...ours,
    id: "knowledge",
    name: "Knowledge",
    description: "Finds what the team has written down.",
    agents: [agent("librarian", "Librarian", "Finds what the team has written down")],
    rail: [{ id: "knowledge:home", title: "Knowledge", path: "/apps/knowledge", icon: "BookOpen" }],
    surface: {
      kind: "mcp-app",
      resourceUri: "ui://knowledge/results",
      conversationResults: ["knowledge_search"],
      targets: [],
    },
  },
  toolApp(
    "dev.tamberlyn.wiki",
    "Wiki",
    "BookText",
    "The team's pages.",
    agent("librarian", "Wiki keeper", "Keeps the wiki's pages in order"),
  ),
  toolApp(
    "dev.tamberlyn.n8n",
    "n8n",
    "Workflow",
    "Automations that run on this computer.",
    agent("builder", "Flow builder", "Builds workflows in n8n"),
  ),
  toolApp(
    "dev.tamberlyn.loomcart",
    "Loomcart",
    "Store",
    "What the print shop sells.",
    agent("assistant", "Loomcart", "Knows what the print shop sells"),
  ),
  toolApp(
    "dev.tamberlyn.skarvel",
    "Skarvel",
    "Bot",
    "Where agents are steered.",
    agent("claw", "Claw", "Steers the agents of the gateway"),
  ),
  HESTOMAR,
  toolApp(
    "dev.tamberlyn.mailbox",
    "Mailbox",
    "Inbox",
    "Every mailbox of the team, and the codes that arrive in them.",
    agent("postmaster", "Postmaster", "Finds codes and letters"),
  ),
  toolApp(
    "dev.tamberlyn.webmail",
    "Webmail",
    "Mail",
    "Your own mailbox.",
    agent("secretary", "Secretary", "Drafts answers to letters"),
  ),
  toolApp(
    "dev.tamberlyn.domains",
    "Domains",
    "Globe",
    "Finds a name for a site.",
    agent("concierge", "Domain concierge", "Finds names for sites"),
  ),
];
