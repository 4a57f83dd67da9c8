/*
 * Shows the flows of the chosen agent and lets the user create, open, switch, run and delete them.
 * The choice of an agent yields an id, the id loads the shared list of flows, and each flow
 * becomes a row. Rows hold no state of their own: they call the actions that the page has made for
 * the agent, and read from them which flow is busy. A new flow is added to the shared list without
 * loading it again. An error of the agents or their flows goes before one of an action in the
 * banner, and only the former offers a retry.
 */
import {
  Banner,
  Bones,
  Button,
  Clamp,
  changeShared,
  dateFormat,
  EmptyState,
  Icon,
  IconButton,
  recordOf,
  ScreenHead,
  Select,
  StateLabel,
  safePath,
  textOf,
  timeText,
  useKeptFocus,
  useKeptTexts,
  useLoaded,
  useLooksAgain,
} from "@core";
import type { UiMode } from "@shared/bridge";
import { CircleCheck, CircleDashed, CirclePlay, Plus, Trash2, Workflow } from "lucide-react";
import { useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { AGENT_FLOWS, type FlowRow } from "../model";
import { CreateFlowForm } from "./create-flow-form";
import { useChosenAgent } from "./use-chosen-agent";
import { type FlowActions, useFlowActions } from "./use-flow-actions";
import "./workflows.css";

const day = dateFormat(undefined, { dateStyle: "medium" });
/**
 * The draft of a new flow before anything is typed.
 */
const NOTHING = { name: "", description: "" };

/** A flow that was just made or edited may stand far down. While the flows load, the title has the focus. */
function comeBackTo(button: HTMLElement | null): void {
  // Focus moves only if it rests on nothing or on the title, so a user who is already elsewhere
  // isn't pulled away. Scrolling is left to the next line, which moves no further than needed.
  // React also calls a ref with null when the button goes, hence the `?.`.
  if (document.activeElement?.matches("body, h1")) button?.focus({ preventScroll: true });
  // The second `?.` is for DOMs without layout, such as jsdom, where elements lack this method.
  button?.scrollIntoView?.({ block: "nearest" });
}

export interface WorkflowsPageProps {
  /** Else the editor opens at its address. */
  onOpen?: (flowId: string) => void;
  /**
   * "classic" also shows the descriptions of the flows; "new" ends the sentence of the empty list
   * with a full stop.
   */
  skin?: UiMode;
  /** The flow from whose editor the user comes back, unless the address brings it: the keyboard goes on there. */
  lastId?: string | null;
}

/** The workflows of one agent at a time. */
export function WorkflowsPage({ onOpen, skin = "classic", lastId }: WorkflowsPageProps) {
  const navigate = useNavigate();
  const page = useKeptFocus<HTMLElement>();
  const { agents, agentId, choose } = useChosenAgent();
  const flows = useLoaded(agentId, AGENT_FLOWS, { failure: "Failed" });
  useLooksAgain(() => void flows.reload({ quiet: true }));
  const actions = useFlowActions(agentId);
  // The button that toggles this ignores clicks whose `detail` is 2 or more; otherwise a double
  // click would open the form and close it at once.
  const [isCreating, setCreating] = useState(false);
  // The words live under a key outside this component, so they survive cancelling and leaving the
  // page. They are cleared only when a flow has been created.
  const { fields: draft, change, clear } = useKeptTexts("new-flow", NOTHING);
  const [createdId, setCreatedId] = useState<string | null>(null);
  const { state } = useLocation();
  // A flow made on this page goes first, then the one named by the parent, then the one in the
  // state of the navigation. `??` passes over null and undefined only.
  const editedId = createdId ?? lastId ?? textOf(recordOf(state)["flowId"]);
  // The template escapes the id, so `f/1` stays one segment of the address:
  // `/console/workflows/f%2F1`.
  const open = onOpen ?? ((id: string) => void navigate(safePath`/console/workflows/${id}`));
  // Without the agents there are no flows to ask for.
  const list = agents.error ? agents : flows;
  // Placeholders stand in only while there is nothing to show. A reload with rows already on the
  // screen keeps them there.
  const isLoading = [agents, flows].some(({ loading, value }) => loading && !value);
  return (
    <main ref={page} className="screen workflows">
      <ScreenHead icon={Workflow} title="Workflows">
        {agents.value && (
          <Select
            fit
            aria-label="Agent"
            options={agents.value.map(({ id, name }) => ({ value: id, label: name }))}
            value={agentId ?? ""}
            onChange={choose}
          />
        )}
        <Button
          small
          icon={Plus}
          aria-expanded={isCreating}
          disabled={!agentId}
          onClick={({ detail }) => detail < 2 && setCreating(!isCreating)}
        >
          New Flow
        </Button>
      </ScreenHead>
      {(list.error ?? actions.error) && (
        <Banner
          tone="danger"
          action={
            list.error && (
              <Button small busy={list.loading} onClick={() => void list.reload()}>
                Retry
              </Button>
            )
          }
        >
          {list.error ?? actions.error}
        </Banner>
      )}
      <div className="workflows-list scroll">
        {isCreating && agentId && (
          <CreateFlowForm
            agentId={agentId}
            skin={skin}
            value={draft}
            onChange={(words) => change({ ...words })}
            onCancel={() => setCreating(false)}
            onCreated={(owner, flow) => {
              // The form says for which agent the flow was made, and the row goes into that
              // agent's list, whichever agent is chosen by now.
              changeShared(AGENT_FLOWS, owner, (rows) => [...rows, flow]);
              setCreating(false);
              clear();
              // Marks the new row as the last one, so that its Edit button is handed to
              // `comeBackTo`.
              setCreatedId(flow.id);
            }}
          />
        )}
        {isLoading && <Bones shape="messages" label="Loading" />}
        {!isLoading && !list.error && !flows.value?.length && (
          <EmptyState
            icon={Workflow}
            title="No workflows"
            action={!isCreating && agentId && <Button onClick={() => setCreating(true)}>New Flow</Button>}
          >
            {`Create node/edge workflows for multi-step agent automation${skin === "new" ? "." : ""}`}
          </EmptyState>
        )}
        <ul aria-label="Workflows">
          {flows.value?.map((flow) => (
            <FlowItem
              key={flow.id}
              flow={flow}
              skin={skin}
              actions={actions}
              isLast={flow.id === editedId}
              onOpen={() => open(flow.id)}
            />
          ))}
        </ul>
      </div>
    </main>
  );
}

interface FlowItemProps {
  flow: FlowRow;
  skin: UiMode;
  actions: FlowActions;
  /**
   * True for the row to which the user comes back; only its Edit button gets the ref that scrolls
   * and focuses.
   */
  isLast: boolean;
  onOpen: () => void;
}

/**
 * One row with its buttons. The switch ignores the second click of a double click, which could
 * otherwise undo the first; a press by keyboard has `detail` 0 and passes.
 */
function FlowItem({ flow, skin, actions, isLast, onOpen }: FlowItemProps) {
  // `description` and `updated_at` may be missing or null; their places in the row are then left
  // out.
  const { id, name, description, status, nodeCount, updated_at } = flow;
  // Holds at most one flow for the whole list: its own row shows the progress, and the switches of
  // the others are disabled until it is null again.
  const { changing } = actions;
  // A draft and an archived flow look alike but for the status text, and both offer "Activate".
  const isActive = status === "active";
  const tone = isActive ? "tone-ok" : "faint";
  return (
    <li className="item workflow" aria-label={name}>
      <span className={`mark ${tone}`}>
        <Icon icon={isActive ? CircleCheck : CircleDashed} />
      </span>
      <div className="item-body">
        <p className="strong cut" title={name}>
          {name}
        </p>
        {skin === "classic" && description && <Clamp as="p">{description}</Clamp>}
        <p className="facts">
          <StateLabel tone={isActive ? "ok" : undefined}>{status}</StateLabel>
          <span>{nodeCount} nodes</span>
          {timeText(day, updated_at) && <span>{timeText(day, updated_at)}</span>}
        </p>
      </div>
      <span className="acts">
        <Button small ref={isLast ? comeBackTo : undefined} onClick={onOpen}>
          Edit
        </Button>
        <Button
          small
          busy={changing?.id === id}
          busyLabel={changing?.label ?? ""}
          disabled={changing !== null && changing.id !== id}
          onClick={({ detail }) => detail < 2 && actions.flip(flow)}
        >
          {isActive ? "Deactivate" : "Activate"}
        </Button>
        <Button small icon={CirclePlay} busy={actions.isRunning(id)} onClick={() => actions.run(flow)}>
          Run
        </Button>
        <IconButton icon={Trash2} label="Delete" onClick={() => actions.remove(flow)} />
      </span>
    </li>
  );
}
