import type { Api } from "../core/api";

const roles = [
  ["default", "Balanced default for most agents", true],
  ["coding", "Code, agents, refactor and debug", true],
  ["cheap-bulk", "Summarize, triage, classify, extract", false],
  ["reasoning", "Long problems with many conditions", true],
  ["frontier", "The hardest questions, whatever they cost", true],
  ["research", "Reads a lot and tells what it found where", true],
] as const;

/** What agents and people choose between: what a model is good for, not which one it is. */
export function registerModels(api: Api): void {
  api.user("GET /api/models", () => ({
    models: roles.map(([role, bestFor, thinking]) => {
      const name = role.replaceAll("-", " ");
      const displayName = name.charAt(0).toUpperCase() + name.slice(1);
      return { id: `vantel-llm/${role}`, displayName, name: role, bestFor, thinking, provider: "custom" };
    }),
  }));
}
