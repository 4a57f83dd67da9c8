/*
 * Lists the agents as cards and starts what an administrator can do with them. The cards come from
 * the shared ADMIN_AGENTS list under the key "all": archiving takes a row out of it, and saving
 * access marks it stale. A card holds no state of its own and reports clicks on Access and Archive
 * to the page, which owns the dialog and the question. The other buttons lead to further pages,
 * apart from RunHereButton, which works on this computer.
 */
import {
  ADMIN_AGENTS,
  type AdminAgent,
  AgentRing,
  archiveAgent,
  askConfirm,
  Banner,
  Bones,
  Button,
  changeShared,
  EmptyState,
  invalidate,
  LinkButton,
  openPlace,
  StateLabel,
  safePath,
  type Tone,
  useLoaded,
} from "@core";
import { Archive, Bot, Plus, Shield } from "lucide-react";
import { useState } from "react";
import { AgentAvatar } from "../../channels";
import { ConsoleScreen } from "../layout/console-screen";
import { AgentAccessDialog } from "./agent-access-dialog";
import { RunHereButton } from "./run-here-button";
import "./agents.css";

/**
 * A status that is not listed here, or none at all, is shown as "Draft" by the card. The key type
 * admits null and undefined so that it can look up without a check.
 */
const STATUSES = new Map<string | null | undefined, { label: string; tone?: Tone }>([
  ["active", { label: "Active", tone: "ok" }],
  ["paused", { label: "Paused", tone: "attention" }],
]);
/**
 * Typed as unknown so that `includes` accepts whatever adapter type an agent carries. What is not
 * listed is shown as "direct_llm".
 */
const ADAPTERS: readonly unknown[] = ["proxy_api", "worker_script"];

/**
 * Hides the browser's global `open` in this module, so a call here goes to openPlace and opens no
 * window.
 */
const open = (path: string) => openPlace({ kind: "page", path });
const openNew = () => open("/console/agents/new");

/** Every agent of the workspace: where it runs, who may use it, and the ways to its other pages. */
export function AgentsPage() {
  const agents = useLoaded("all", ADMIN_AGENTS, { failure: "Failed to load agents" });
  // Keeps the agent object as it was when Access was clicked. A later change to the list does not
  // replace it while the dialog is open.
  const [inDialog, setInDialog] = useState<AdminAgent | null>(null);
  // May be missing, so each use below guards against that. An empty array is a different case: it
  // means loaded, with no agents.
  const list = agents.value;

  const archive = (agent: AdminAgent) =>
    void askConfirm({
      title: `Archive agent "${agent.name}"?`,
      message: "Nobody can talk to it any more. What it has done stays.",
      confirmLabel: "Archive",
      variant: "destructive",
      icon: Archive,
      // Runs while the question is still open, so a refusal can be shown in it and tried again.
      // The card goes only after this has succeeded.
      act: () => archiveAgent(agent),
    }).then((isDone) => {
      // Changes the shared rows in place of a reload. It compares ids, not objects, because the
      // rows may have been loaded anew while the question was open.
      if (isDone) changeShared(ADMIN_AGENTS, "all", (rows) => rows.filter(({ id }) => id !== agent.id));
    });

  // Error, placeholder, empty state and cards have separate conditions. A failed reload can show
  // its banner above cards that are already there, and the placeholder appears only while there is
  // no list. "No agents yet" is held back on an error, when an empty list proves little. The
  // dialog is keyed by agent id, so another agent starts with fresh state.
  return (
    <ConsoleScreen
      icon={Bot}
      title="Agents"
      topic={list && `(${list.length})`}
      tools={
        <>
          <Button
            small
            title="Teammates proposed by agents — nothing is created until you approve"
            onClick={() => open("/console/agents/drafts")}
          >
            Proposed
          </Button>
          <Button
            small
            title="A persistent teammate from seven fields, straight into its Bot Chat"
            onClick={() => open("/console/agents/new-bot")}
          >
            Create teammate
          </Button>
          <Button small icon={Plus} onClick={openNew}>
            New Agent
          </Button>
        </>
      }
    >
      {agents.error && (
        <Banner tone="danger" action={<LinkButton onClick={() => void agents.reload()}>Retry</LinkButton>}>
          {agents.error}
        </Banner>
      )}
      {!list && agents.loading && <Bones shape="messages" />}
      {list?.length === 0 && !agents.error && (
        <EmptyState icon={Bot} title="No agents yet" action={<Button onClick={openNew}>New Agent</Button>}>
          Create your first agent to get started.
        </EmptyState>
      )}
      <ul className="agent-cards scroll" aria-label="Agents">
        {list?.map((agent) => (
          <AgentCard
            key={agent.id}
            agent={agent}
            onAccess={() => setInDialog(agent)}
            onArchive={() => archive(agent)}
          />
        ))}
      </ul>
      {inDialog && (
        <AgentAccessDialog
          key={inDialog.id}
          agent={inDialog}
          onClose={() => setInDialog(null)}
          onSaved={() => invalidate(ADMIN_AGENTS)}
        />
      )}
    </ConsoleScreen>
  );
}

interface AgentCardProps {
  agent: AdminAgent;
  /**
   * Neither callback takes an argument: the page has already bound them to this card's agent.
   */
  onAccess: () => void;
  onArchive: () => void;
}

/**
 * Draws one agent from its props alone, so a card changes when the shared list gives it another
 * object.
 */
function AgentCard({ agent, onAccess, onArchive }: AgentCardProps) {
  const { id, name, slug, model, description } = agent;
  // An agent without a status, such as one with only id and name, gets "Draft" and no tone.
  const status = STATUSES.get(agent.status) ?? { label: "Draft" };
  // Used as it is for Edit and with "/cockpit" added for Cockpit: id "al" gives
  // /console/agents/al/cockpit. Chat is reached by slug, not by id.
  const page = safePath`/console/agents/${id}`;
  return (
    <li className="agent-card" aria-label={name}>
      <AgentAvatar
        avatar={agent.avatar}
        imageClassName="avatar agent-card-face"
        glyphClassName="avatar agent-card-face"
        fallback={<AgentRing id={id} name={name} />}
      />
      <div className="agent-card-words">
        <p className="acts">
          <span className="bot cut">{name}</span>
          <span className="meta mono cut">{model}</span>
        </p>
        <p className="cut" title={description || undefined}>
          {description || "No description"}
        </p>
        <p className="facts">
          <StateLabel tone={status.tone}>
            <span className="dot" />
            {status.label}
          </StateLabel>
          <span className="mono">{ADAPTERS.includes(agent.adapter_type) ? agent.adapter_type : "direct_llm"}</span>
          {agent.restricted && (
            <StateLabel tone="attention" icon={Shield}>
              Restricted
            </StateLabel>
          )}
          <span className="mono cut">/{slug}</span>
        </p>
      </div>
      <div className="agent-card-acts">
        <RunHereButton agentId={id} agentName={name} turnHost={agent.turn_host} />
        <span className="acts">
          <Button small kind="quiet" onClick={() => open(safePath`/chat/${slug}`)}>
            Chat
          </Button>
          <Button
            small
            kind="quiet"
            title="Bot Cockpit: status, identity, capabilities, approvals"
            onClick={() => open(`${page}/cockpit`)}
          >
            Cockpit
          </Button>
          <Button small kind="quiet" onClick={() => open(page)}>
            Edit
          </Button>
          <Button small kind="quiet" onClick={onAccess}>
            Access
          </Button>
          <Button small kind="quiet" onClick={onArchive}>
            Archive
          </Button>
        </span>
      </div>
    </li>
  );
}
