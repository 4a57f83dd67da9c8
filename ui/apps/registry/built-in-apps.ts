import type { AppManifest } from "./app-manifest";

const ours = {
  version: "1.0.0",
  source: "builtin",
  publisher: { id: "tamberlyn", verified: true, verificationSource: "host-builtin" },
  commands: [],
  blockTypes: [],
} as const;

/** The apps that come with this program. Only these may show a widget in a conversation. */
export const BUILT_IN_APPS: readonly AppManifest[] = [
  {
    ...ours,
    id: "knowledge",
    name: "Knowledge",
    description: "Finds what the team has written down.",
    agents: [{ externalId: "librarian" }],
    rail: [{ id: "knowledge:home", title: "Knowledge", path: "/apps/knowledge", icon: "BookOpen" }],
    surface: { kind: "mcp-app", resourceUri: "ui://knowledge/results", conversationResults: ["knowledge_search"] },
  },
];
