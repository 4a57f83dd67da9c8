/*
 * Shows the settings of an agent one tab at a time. Prompt and models both read the agent's admin
 * record through BundleTab, which also offers the edit dialog and loads the record anew after a
 * save. The other tabs with a page are described as data in LISTS, and AgentList fetches and draws
 * whichever is chosen. The fetched fields have no fixed types, so they pass through shown() before
 * they stand on the page as text.
 */
import {
  type AgentConfig,
  Bones,
  Button,
  EmptyState,
  Icon,
  ListStates,
  LOCAL_DATE,
  StateLabel,
  safePath,
  TextParts,
  type Tone,
  timeText,
} from "@core";
import { Brain, Check, Pencil, ShieldCheck, TriangleAlert } from "lucide-react";
import { type ReactNode, useState } from "react";
import { AgentSettingsDialog } from "../models/agent-settings-dialog";
import type { Fields } from "../wire-values";
import { agentPath, shown, useAdminList, useAgentSettingsBundle } from "./admin-records";
import type { AgentSettingsTab } from "./agent-settings-tabs";
import { SettingsCard, SettingsSectionHeader } from "./settings-section";
import "./agent-settings.css";

export interface AgentSettingsTabBodyProps {
  tab: AgentSettingsTab;
  agent: AgentConfig;
  onAgentUpdated?: (agent: AgentConfig) => void;
}

/** How an agent is set up, to read. Most of it is changed in the console. */
export function AgentSettingsTabBody({ tab, agent, onAgentUpdated }: AgentSettingsTabBodyProps) {
  // Skills, tools, hooks and connectors have an entry here. Prompt and models have pages of their
  // own, and "chat" ends in null.
  const list = LISTS[tab];
  // The key mounts a new list for each tab, so nothing that the one before held is carried over.
  if (list) return <AgentList key={tab} agent={agent} {...list} />;
  if (tab === "prompt") return <AgentPromptTab agent={agent} onAgentUpdated={onAgentUpdated} />;
  return tab === "models" ? <AgentModelTab agent={agent} onAgentUpdated={onAgentUpdated} /> : null;
}

/**
 * Where the section headers lead when a list names no page of its own.
 */
const studioOf = ({ id }: AgentConfig) => safePath`#/console/agents/${id}`;

const Page = ({ children }: { children: ReactNode }) => (
  <div className="scroll agent-settings">
    <div className="agent-settings-page">{children}</div>
  </div>
);

/**
 * Title and description head the page; children is a function, called only once the record is
 * there, so it need not handle a missing one.
 */
interface BundleTabProps extends Omit<AgentSettingsTabBodyProps, "tab"> {
  title: string;
  description: string;
  children: (bundle: { agent: Fields; blocks: Fields[] }) => ReactNode;
}

/** What stands in the agent's own record, and the way to change it. */
function BundleTab({ agent, onAgentUpdated, title, description, children }: BundleTabProps) {
  const bundle = useAgentSettingsBundle(agent.id);
  const [editing, setEditing] = useState(false);
  // No Edit button while the record is missing or its loading has failed.
  const edit = bundle.value && !bundle.error && (
    <Button small icon={Pencil} onClick={() => setEditing(true)}>
      Edit
    </Button>
  );
  return (
    <Page>
      <SettingsSectionHeader title={title} description={description} href={studioOf(agent)} action={edit} />
      <ListStates loaded={bundle} isEmpty={false} empty={null} bones={<Bones />}>
        {bundle.value && children(bundle.value)}
      </ListStates>
      {editing && (
        <AgentSettingsDialog
          config={agent}
          onClose={() => setEditing(false)}
          onSaved={(saved) => {
            // The page draws from its own fetched record, not from the agent prop. So the caller
            // gets the saved agent, and the record is loaded again; without that the old values
            // would stay on the page.
            onAgentUpdated?.(saved);
            void bundle.reload();
          }}
        />
      )}
    </Page>
  );
}

/**
 * A missing or unreadable order becomes 0: "3" gives 3, while undefined gives NaN and so 0. Blocks
 * of equal order keep the order of the answer, as sorting is stable.
 */
const sortOrder = ({ sort_order: order }: Fields): number => Number(order) || 0;

const AgentPromptTab = (props: Omit<AgentSettingsTabBodyProps, "tab">) => (
  <BundleTab {...props} title="System prompt" description="The instructions that define this agent's behaviour.">
    {({ agent, blocks }) => (
      <>
        <pre className="settings-prompt">
          <TextParts text={shown(agent["system_prompt"]) || "(no system prompt set)"} />
        </pre>
        {blocks.length > 0 && (
          <>
            <h3 className="rule">Prompt blocks · {blocks.length}</h3>
            <ul>
              {blocks
                .toSorted((one, other) => sortOrder(one) - sortOrder(other))
                .map((block) => (
                  <SettingsCard
                    key={shown(block["id"])}
                    title={shown(block["name"])}
                    facts={<StateLabel>{shown(block["category"])}</StateLabel>}
                  >
                    {shown(block["description"])}
                  </SettingsCard>
                ))}
            </ul>
          </>
        )}
      </>
    )}
  </BundleTab>
);

/**
 * The two thinking rows appear only when thinking is on. Boolean() matters there: a plain 0 before
 * && would be drawn as text.
 */
const AgentModelTab = (props: Omit<AgentSettingsTabBodyProps, "tab">) => (
  <BundleTab {...props} title="Model & inference" description="Provider, model, and decoding settings.">
    {({ agent }) => (
      <dl className="pairs settings-pairs">
        <dt>Provider</dt>
        <dd>{shown(agent["provider"])}</dd>
        <dt>Model</dt>
        <dd className="mono">{shown(agent["model"])}</dd>
        <dt>Temperature</dt>
        <dd>{shown(agent["temperature"])}</dd>
        <dt>Max tokens</dt>
        <dd>{shown(agent["max_tokens"])}</dd>
        <dt>Extended thinking</dt>
        <dd>{agent["thinking_enabled"] ? <StateLabel icon={Brain}>On</StateLabel> : "Off"}</dd>
        {Boolean(agent["thinking_enabled"]) && (
          <>
            <dt>Thinking type</dt>
            <dd>{shown(agent["thinking_type"])}</dd>
            <dt>Thinking budget</dt>
            <dd>{shown(agent["thinking_budget"])}</dd>
          </>
        )}
      </dl>
    )}
  </BundleTab>
);

/**
 * All that sets one list tab apart from the others. A further list needs an entry in LISTS and no
 * new component.
 */
interface ListDescription {
  title: string;
  description: string;
  empty: string;
  /** What the agent's path ends with. */
  path: string;
  /** Under which of these names the answer has the list. */
  names: string[];
  /**
   * Without href the link leads to the agent's own console page.
   */
  link: { label: string; href?: string };
  card: (item: Fields) => ReactNode;
}

/**
 * Keys are compared exactly, so "Write" has no tone.
 */
const RISK_TONES: Record<string, Tone> = {
  "read-only": "ok",
  write: "attention",
  destructive: "danger",
  external: "working",
};

/**
 * The own-property test keeps words such as "constructor" from finding what every object inherits.
 * An unknown class has no tone, but its label is still shown.
 */
export const riskClassTone = (riskClass: string): Tone | undefined =>
  Object.hasOwn(RISK_TONES, riskClass) ? RISK_TONES[riskClass] : undefined;

const dateOf = (value: unknown): string => timeText(LOCAL_DATE, shown(value));

/**
 * Empty values such as "", 0 or null give false, which React does not draw, so no empty label
 * appears.
 */
const fact = (value: unknown) => Boolean(value) && <StateLabel>{shown(value)}</StateLabel>;

/**
 * Partial, because tabs without a list have no entry; AgentSettingsTabBody relies on the undefined
 * it gets for them.
 */
const LISTS: Partial<Record<AgentSettingsTab, ListDescription>> = {
  skills: {
    title: "Skills",
    description: "Skill prompt-blocks attached to this agent.",
    empty: "No skills attached",
    path: "skills",
    names: ["skills"],
    link: { label: "Manage in Agent Studio" },
    // A skill is keyed by block_id, unlike the cards of the other lists, which use id.
    card: (skill) => (
      <SettingsCard
        key={shown(skill["block_id"])}
        title={shown(skill["name"])}
        facts={
          <>
            {fact(skill["category"])}
            <StateLabel>{skill["enabled"] ? "Enabled" : "Disabled"}</StateLabel>
          </>
        }
      >
        {shown(skill["description"])}
      </SettingsCard>
    ),
  },
  tools: {
    title: "Tools",
    description: "Tools available to this agent.",
    empty: "No tools connected",
    path: "tools",
    names: ["tools"],
    link: { label: "Manage in Agent Studio" },
    // The risk class picks the tone and is also the label's text: "destructive" stands there in
    // the danger tone.
    card: (tool) => (
      <SettingsCard
        key={shown(tool["id"])}
        title={shown(tool["name"])}
        mono
        facts={
          <>
            {Boolean(tool["approval_required"]) && <StateLabel icon={ShieldCheck}>Approval required</StateLabel>}
            {Boolean(tool["risk_class"]) && (
              <StateLabel tone={riskClassTone(shown(tool["risk_class"]))}>{shown(tool["risk_class"])}</StateLabel>
            )}
          </>
        }
      >
        {shown(tool["description"])}
      </SettingsCard>
    ),
  },
  hooks: {
    title: "Hooks",
    description: "Webhooks fired on agent events.",
    empty: "No webhooks",
    path: "webhooks",
    names: ["webhooks"],
    link: { label: "Manage in Webhooks", href: "#/console/webhooks" },
    // Of the secret only its presence is told, as "signed".
    card: (hook) => (
      <SettingsCard
        key={shown(hook["id"])}
        title={shown(hook["url"])}
        mono
        facts={
          <>
            {fact(hook["events"])}
            {Boolean(hook["secret"]) && <StateLabel>signed</StateLabel>}
          </>
        }
      >
        {dateOf(hook["created_at"])}
      </SettingsCard>
    ),
  },
  connectors: {
    title: "Connectors",
    description: "MCP servers connected to this agent.",
    empty: "No connectors",
    path: "mcp-servers",
    names: ["servers", "mcpServers"],
    link: { label: "Manage in MCP Servers", href: "#/console/mcp-servers" },
    // The answer may hold this list as "servers" or as "mcpServers"; the first that is not
    // undefined is taken, so an empty "servers" hides a filled "mcpServers".
    card: (server) => (
      <SettingsCard
        key={shown(server["id"])}
        title={shown(server["name"])}
        mark={
          server["enabled"] ? (
            <Icon icon={Check} className="tone-ok" label="Enabled" />
          ) : (
            <Icon icon={TriangleAlert} className="tone-attention" label="Disabled" />
          )
        }
        facts={fact(server["transport"])}
      >
        <span className="mono">{shown(server["server_url"])}</span>
      </SettingsCard>
    ),
  },
};

/**
 * Joins the agent's path and the list's: for agent "a1" and tools that is
 * /api/admin/agents/a1/tools. Until a value is there, its length is undefined and not 0, so the
 * empty text does not show while the list still loads.
 */
function AgentList({ agent, ...list }: ListDescription & { agent: AgentConfig }) {
  const loaded = useAdminList(`${agentPath(agent)}/${list.path}`, ...list.names);
  return (
    <Page>
      <SettingsSectionHeader
        title={list.title}
        description={list.description}
        href={list.link.href ?? studioOf(agent)}
        linkLabel={list.link.label}
      />
      <ListStates loaded={loaded} isEmpty={loaded.value?.length === 0} empty={<EmptyState>{list.empty}</EmptyState>}>
        <ul>{loaded.value?.map(list.card)}</ul>
      </ListStates>
    </Page>
  );
}
