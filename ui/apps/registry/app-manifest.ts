import { listOf, numberOf, recordOf, sanitizeText, textOf } from "@core";
import { canonicalUiAddress } from "../widgets/ui-address";

/** What an app says of itself. */
export interface AppManifest {
  id: string;
  name: string;
  version: string;
  description: string;
  /** "builtin" comes with this program; all others are the engine's word. */
  source: "builtin" | "catalog";
  /** Of the catalogue's own: who agrees to the app agrees to this manifest. */
  manifestHash?: string;
  publisher: AppPublisher;
  agents: readonly AppAgent[];
  /** The tools that its agents are given. */
  mcpServers: readonly AppMcpServer[];
  /** What it asks to be allowed, and the hosts that it talks to. */
  scopes: readonly string[];
  egress: readonly string[];
  /** "local-tunnel": what it connects to runs on this computer. */
  connection: { kind: "none" | "local-tunnel" };
  rail: readonly AppRailItem[];
  commands: readonly AppCommand[];
  surface: AppSurface | null;
  /** Types of rich blocks that its agents write besides the usual ones. */
  blockTypes: readonly string[];
}

export interface AppAgent {
  externalId: string;
  name?: string;
  description?: string;
}

export interface AppMcpServer {
  id: string;
  /** Each workspace has it at an address of its own, with a token of its own. */
  perInstall: boolean;
  /** The names of the tools that may be used. */
  toolFilter: readonly string[];
}

export interface AppPublisher {
  id: string;
  verified: boolean;
  verificationSource: "host-builtin" | "catalog" | null;
}

/** An entry in the shell's navigation. */
export interface AppRailItem {
  id: string;
  title: string;
  path: string;
  /** The group of the console's navigation that it wants to stand in. */
  section?: string;
  icon?: string;
  badge?: string;
  order?: number;
}

export interface AppCommand {
  id: string;
  title: string;
  path?: string;
  hint?: string;
}

/** A signed screen of the app's own, and the tools whose results it can show. */
export interface AppSurface {
  kind: "mcp-app";
  resourceUri: string;
  conversationResults: readonly string[];
  /** The places besides its own page in which it shows. */
  targets: readonly string[];
}

const APP_ID = /^[a-z0-9]+([._-][a-z0-9]+)*$/i;
const APP_PATH = /^\/apps\/[A-Za-z0-9][A-Za-z0-9._-]*$/;
const MAX_ENTRIES = 20;

export const isAppId = (value: unknown): value is string =>
  typeof value === "string" && value.length <= 128 && APP_ID.test(value);

const wordsOf = (value: unknown, max: number) => sanitizeText(value, max).trim();
const pathOf = (value: unknown) => (typeof value === "string" && APP_PATH.test(value) ? value : undefined);
const textsOf = (value: unknown) => listOf(value).flatMap((text) => textOf(text) ?? []);
const entriesOf = <T>(value: unknown, read: (fields: Record<string, unknown>) => T | null): T[] =>
  listOf(value)
    .slice(0, MAX_ENTRIES)
    .flatMap((entry) => read(recordOf(entry)) ?? []);

/** What stands without a value is left out, so that two entries that say the same are the same. */
const given = <T extends object>(fields: T): T =>
  Object.assign(
    {},
    ...Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => ({ [name]: value })),
  );

function parseSurface(value: unknown): AppSurface | null {
  const { kind, resourceUri, conversationResults, targets } = recordOf(value);
  const address = canonicalUiAddress(resourceUri);
  if (kind !== "mcp-app" || !address) return null;
  return {
    kind,
    resourceUri: address,
    conversationResults: textsOf(conversationResults),
    targets: textsOf(targets),
  };
}

/** An app of the engine's catalogue. It can never pass for one that comes with this program. Null when it is none. */
export function parseAppManifest(value: unknown): AppManifest | null {
  const fields = recordOf(value);
  const id = fields["id"];
  const name = wordsOf(fields["name"], 120);
  if (!isAppId(id) || !name) return null;
  const publisher = recordOf(fields["publisher"]);
  const verified = publisher["verified"] === true;
  return {
    id,
    name,
    version: wordsOf(fields["version"], 100),
    description: wordsOf(fields["description"], 300),
    source: "catalog",
    manifestHash: textOf(fields["manifestHash"]),
    publisher: { id: wordsOf(publisher["id"], 128), verified, verificationSource: verified ? "catalog" : null },
    agents: entriesOf(
      fields["agents"] ?? recordOf(fields["agentCapabilities"])["agents"],
      ({ externalId, name: agentName, description }) => {
        const agent = textOf(externalId);
        if (!agent) return null;
        const words = {
          name: wordsOf(agentName, 120) || undefined,
          description: wordsOf(description, 300) || undefined,
        };
        return given({ externalId: agent, ...words });
      },
    ),
    mcpServers: entriesOf(fields["mcpServers"], ({ id: server, perInstall, toolFilter }) =>
      isAppId(server) ? { id: server, perInstall: perInstall === true, toolFilter: textsOf(toolFilter) } : null,
    ),
    scopes: textsOf(fields["scopes"]),
    egress: textsOf(fields["egress"]),
    connection: { kind: recordOf(fields["connection"])["kind"] === "local-tunnel" ? "local-tunnel" : "none" },
    rail: entriesOf(fields["rail"], (item) => {
      const [title, path, own] = [wordsOf(item["title"], 80), pathOf(item["path"]), textOf(item["id"])];
      if (!title || !path || !own) return null;
      const order = numberOf(item["order"]);
      return given({
        id: `${id}:${own}`,
        title,
        path,
        section: wordsOf(item["section"], 80) || undefined,
        icon: textOf(item["icon"]),
        badge: wordsOf(item["badge"], 12) || undefined,
        order: Number.isFinite(order) ? order : undefined,
      });
    }),
    commands: entriesOf(fields["commands"], (command) => {
      const [title, own] = [wordsOf(command["title"], 120), textOf(command["id"])];
      if (!title || !own) return null;
      const hint = wordsOf(command["hint"], 120) || undefined;
      return given({ id: `${id}:${own}`, title, path: pathOf(command["path"]), hint });
    }),
    surface: parseSurface(fields["surface"]),
    blockTypes: textsOf(fields["blockTypes"]),
  };
}
