import type { AppManifest } from "./app-manifest";

const ours = {
  version: "1.0.0",
  source: "builtin",
  publisher: { id: "tamberlyn", verified: true, verificationSource: "host-builtin" },
  commands: [],
  blockTypes: [],
} as const;

/** A tool from outside that the window shows as a view of its own. */
const toolApp = (id: string, name: string, icon: string, description: string, agent?: string): AppManifest => ({
  ...ours,
  ...{ id, name, description, surface: null },
  agents: agent ? [{ externalId: agent }] : [],
  rail: [{ id: `${id}:home`, title: name, path: `/apps/${id}`, icon }],
});

/** The apps that come with this program. Only these may show a widget in a conversation. */
export const BUILT_IN_APPS: readonly AppManifest[] = [
  {
    ...ours,
    id: "knowledge",
    name: "Knowledge",
    description: "Finds what the team has written down.",
    agents: [{ externalId: "librarian" }],
    rail: [{ id: "knowledge:home", title: "Knowledge", path: "/apps/knowledge", icon: "BookOpen" }],
    surface: {
      kind: "mcp-app",
      resourceUri: "ui://knowledge/results",
      conversationResults: ["knowledge_search"],
      targets: [],
    },
  },
  toolApp("dev.tamberlyn.wiki", "Wiki", "BookText", "The team's pages."),
  toolApp("dev.tamberlyn.n8n", "n8n", "Workflow", "Automations that run on this computer."),
  toolApp("dev.tamberlyn.loomcart", "Loomcart", "Store", "What the print shop sells.", "assistant"),
  toolApp("dev.tamberlyn.skarvel", "Skarvel", "Bot", "Where agents are steered."),
];
