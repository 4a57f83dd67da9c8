/*
 * Brings apps into the sample: manifests for the catalog, the state of their installs, the HTML of
 * their screens and the agents that belong to them. The four fill functions run as separate parts
 * and build on each other. fillApps and fillToolApps write installs, fillToolAgents reads them and
 * enters agents and a screen in the registry, and fillSearchApp gives the barrel book a screen. An
 * app's id ties its records together across these stores.
 */
import { type AppManifest, appAgentSlug, appsIn, hashOf } from "../apps/apps";
import { appRegistry, sourceOf } from "../apps/registry";
import { barrelBookScreen, frostDiaryScreen, knowledgeScreen } from "../apps/sample-screens";
import type { Engine } from "../engine";
import { usualAgent } from "../people/agents";
import { momentOf } from "./moments";

const kellerwart = { id: "kellerwart", verified: true };

const frostDiary: AppManifest = {
  id: "frost-diary",
  name: "Frost diary",
  version: "2.1.0",
  description: "Counts the nights below zero for each row.",
  publisher: kellerwart,
  agents: [],
  rail: [{ id: "home", title: "Frost diary", path: "/apps/frost-diary", icon: "ListChecks" }],
  commands: [{ id: "open", title: "Frost nights of this year", path: "/apps/frost-diary", hint: "Frost diary" }],
  surface: {
    kind: "mcp-app",
    resourceUri: "ui://frost-diary/home",
    conversationResults: [],
    targets: ["task.inspector"],
  },
};
/**
 * Takes version, publisher and the empty list of agents from the frost diary. `surface: undefined`
 * has to be spelled out, otherwise the spread would leave the barrel book with the frost diary's
 * screen.
 */
const barrelBook: AppManifest = {
  ...frostDiary,
  id: "barrel-book",
  name: "Barrel book",
  description: "Knows what lies in which barrel, and for how long.",
  rail: [{ id: "home", title: "Barrel book", path: "/apps/barrel-book", icon: "BookText" }],
  commands: [],
  surface: undefined,
};

/** An app with an agent, one with a screen only, and one that is switched off. */
export function fillApps({ store, agents }: Engine, now: number): void {
  const { catalog, installs, screens } = appsIn(store);
  const updatedAt = momentOf("20d 10:00", now);
  for (const manifest of [frostDiary, barrelBook]) catalog.put("", manifest);
  installs.put("", { id: "knowledge", version: "1.0.0", status: "enabled", updatedAt });
  installs.put("", {
    ...{ id: frostDiary.id, version: frostDiary.version, manifestHash: hashOf(frostDiary) },
    ...{ status: "enabled", updatedAt },
  });
  installs.put("", {
    ...{ id: barrelBook.id, version: barrelBook.version, manifestHash: hashOf(barrelBook) },
    ...{ status: "disabled", updatedAt },
  });
  screens.put("", {
    ...{ id: "knowledge", appName: "Knowledge", appVersion: "1.0.0", publisherId: "tamberlyn" },
    ...{ resourceUri: "ui://knowledge/results", html: knowledgeScreen, prefersBorder: false },
  });
  // Repeats the resourceUri of the manifest's surface; change both together.
  screens.put("", {
    ...{ id: frostDiary.id, appName: frostDiary.name, appVersion: frostDiary.version, publisherId: kellerwart.id },
    ...{ resourceUri: "ui://frost-diary/home", html: frostDiaryScreen, prefersBorder: false },
  });
  const slug = appAgentSlug("knowledge", "librarian");
  agents.save({
    ...usualAgent,
    ...{ id: `agt_${slug}`, slug, name: "Librarian", source: "app", app: "knowledge", tool_count: 1, mcp_count: 1 },
    description: "Finds what the team has written down",
    suggested_prompts: JSON.stringify(["How do I read a station by hand?", "What do we do when a grower calls?"]),
    system_prompt: "You are {{agent_name}}. You look things up in the team's pages and say where they stand.",
  });
}

/** The tools that come with the client, and who knows the shop's. */
export function fillToolApps({ store, agents }: Engine, now: number): void {
  const { installs } = appsIn(store);
  const updatedAt = momentOf("12d 09:00", now);
  // The agents of wiki, n8n and skarvel come later, from fillToolAgents; the one of loomcart is
  // saved just below.
  for (const tool of ["wiki", "n8n", "loomcart", "skarvel"])
    installs.put("", { id: `dev.tamberlyn.${tool}`, version: "1.0.0", status: "enabled", updatedAt });
  const app = "dev.tamberlyn.loomcart";
  const slug = appAgentSlug(app, "assistant");
  agents.save({
    ...usualAgent,
    ...{ id: `agt_${slug}`, slug, name: "Loomcart", source: "app", app, tool_count: 0, mcp_count: 1 },
    description: "Knows what the print shop sells",
    suggested_prompts: JSON.stringify(["What sold best since the frost night?"]),
    system_prompt: "You are {{agent_name}}. You know the orders of the print shop.",
  });
}

/**
 * `app` and `agent` together make the slug by which the agent is found again, and `about` becomes
 * its description. Changing one of the first two asks for a different agent instead of renaming
 * this one.
 */
const toolAgents = [
  {
    ...{ app: "dev.tamberlyn.n8n", agent: "builder", name: "Flow builder", about: "Builds workflows in n8n" },
    prompts: ["Build a workflow that warns of frost."],
  },
  {
    ...{ app: "dev.tamberlyn.skarvel", agent: "claw", name: "Claw", about: "Steers the agents of the gateway" },
    prompts: ["Which agents are at work?"],
  },
  {
    ...{ app: "dev.tamberlyn.wiki", agent: "librarian", name: "Wiki keeper", about: "Keeps the wiki's pages in order" },
    prompts: ["Which pages are out of date?"],
  },
  {
    ...{ app: "hestomar", agent: "operator", name: "Profile keeper", about: "Works with the browser profiles" },
    prompts: ["Which profiles are running?"],
  },
  {
    ...{ app: "dev.tamberlyn.mailbox", agent: "postmaster", name: "Postmaster", about: "Finds codes and letters" },
    prompts: ["Did a code arrive?"],
  },
  {
    ...{ app: "dev.tamberlyn.webmail", agent: "secretary", name: "Secretary", about: "Drafts answers to letters" },
    prompts: ["Draft a friendly reminder."],
  },
  {
    ...{ app: "dev.tamberlyn.domains", agent: "concierge", name: "Domain concierge", about: "Finds names for sites" },
    prompts: ["Find a name for a site about frost nights."],
  },
];

/** Every app with an agent, and all that is enabled in the register by which administrators take it away again. */
export function fillToolAgents(engine: Engine): void {
  const { store, agents } = engine;
  const registry = appRegistry(engine);
  const { catalog, installs } = appsIn(store);
  // True only for an app that has an install which is not enabled. No install at all counts as not
  // taken, and "dev.tamberlyn.n8n", which fillToolApps enables, passes too unless it was switched
  // off since.
  const isTaken = (app: string) => installs.get(app) && installs.get(app)?.status !== "enabled";
  for (const { app, agent, name, about, prompts } of toolAgents) {
    if (isTaken(app)) continue;
    registry.materialize(registry.add({ source: sourceOf(app), external_id: agent, name, description: about }));
    // The registry is given no prompts, so they are added to the agent once materialize has run;
    // its other fields stay as they are.
    const made = agents.find(appAgentSlug(app, agent));
    if (made) agents.save({ ...made, suggested_prompts: JSON.stringify(prompts) });
  }
  // These two agents were already saved by fillApps and fillToolApps, so they are only registered
  // and not materialized.
  registry.add({ source: sourceOf("knowledge"), external_id: "librarian", name: "Librarian" });
  registry.add({ source: sourceOf("dev.tamberlyn.loomcart"), external_id: "assistant", name: "Loomcart" });
  const { id, name } = frostDiary;
  // Read back from the catalog, so that the hash belongs to the manifest stored there; if there is
  // none, manifest_hash stays undefined.
  const manifest = catalog.get(id);
  registry.add({
    ...{ source: sourceOf(id), external_id: "screen", name, invocation: { kind: "screen" } },
    manifest_hash: manifest && hashOf(manifest),
  });
}

/** An app that answers in the search once an administrator has added it. */
export function fillSearchApp({ store }: Engine): void {
  const { catalog, screens } = appsIn(store);
  const { id, name: appName, version: appVersion } = barrelBook;
  // One constant for manifest and screen, so that the two cannot drift apart.
  const resourceUri = "ui://barrel-book/barrels";
  const surface = { kind: "mcp-app" as const, resourceUri, conversationResults: [], targets: ["command"] };
  // Puts a manifest with a surface under the id that fillApps used; the constant barrelBook stays
  // without one. The install is not touched, so the app is not switched on by this.
  catalog.put("", { ...barrelBook, surface });
  screens.put("", {
    ...{ id, appName, appVersion, publisherId: kellerwart.id, resourceUri },
    ...{ html: barrelBookScreen, prefersBorder: false },
  });
}
