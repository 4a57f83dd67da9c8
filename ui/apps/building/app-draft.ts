import { listOf, readStoredJson, recordOf, textOf, writeStoredJson } from "@core";

/** An app as its maker writes it down. */
export interface AppDraft {
  name: string;
  description: string;
  icon: string;
  version: string;
  agents: readonly DraftAgent[];
}

export interface DraftAgent {
  name: string;
  description: string;
}

const KEY = "qor:app-draft";

export const NEW_DRAFT: AppDraft = {
  ...{ name: "", description: "", icon: "Puzzle", version: "1.0.0" },
  agents: [{ name: "", description: "" }],
};

export function readDraft(): AppDraft {
  const stored = recordOf(readStoredJson(KEY));
  const words = (name: "name" | "description" | "icon" | "version") => textOf(stored[name]) ?? NEW_DRAFT[name];
  const agents = listOf(stored["agents"]).map((agent): DraftAgent => {
    const { name, description } = recordOf(agent);
    return { name: textOf(name) ?? "", description: textOf(description) ?? "" };
  });
  return {
    ...{ name: words("name"), description: words("description"), icon: words("icon"), version: words("version") },
    agents: agents.length > 0 ? agents : NEW_DRAFT.agents,
  };
}

export const keepDraft = (draft: AppDraft): boolean => writeStoredJson(KEY, draft);

const slugOf = (text: string): string =>
  text
    .normalize("NFKD")
    .toLowerCase()
    .replace(/\p{M}/gu, "")
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-+|-+$/g, "");

const LONGEST_ID = 50;

/** What an id can be made of in any language: letters that it may not hold stand there as their numbers. */
export const idOf = (name: string): string =>
  slugOf(
    name.normalize("NFKD").replace(/[^\p{ASCII}\p{M}\p{P}\p{Z}]/gu, (sign) => (sign.codePointAt(0) ?? 0).toString(36)),
  )
    .slice(0, LONGEST_ID)
    .replace(/-$/, "");

/** Somebody who publishes without a verified name. */
export const publisherIdForUser = (email: string): string => {
  const slug = slugOf(email.split("@")[0] ?? "");
  return slug && slug !== "tamberlyn" ? `community.${slug}` : "community";
};

/** The manifest that goes to the review. Its id stays the same from version to version. */
export function manifestOf({ name, description, icon, version, agents }: AppDraft, email: string) {
  const named = agents.filter((agent) => agent.name.trim());
  return {
    id: `${publisherIdForUser(email)}.${idOf(name)}`,
    ...{ name: name.trim(), description: description.trim(), version: version.trim(), icon },
    qorEngine: ">=1.0.0",
    publisher: { id: publisherIdForUser(email) },
    agentCapabilities: {
      agents: named.map((agent) => ({
        externalId: idOf(agent.name),
        name: agent.name.trim(),
        description: agent.description.trim() || undefined,
      })),
    },
    mcpServers: [],
  };
}
