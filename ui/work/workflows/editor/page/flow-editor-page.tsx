/*
 * Loads one flow and puts its editor on the page. FlowEditorPage settles which flow is meant and
 * where back leads, LoadedFlow waits for the flow or offers a retry, and FlowEditorScreen lays out
 * the editor once the flow is there. From then on the draft held by useFlowEditor is what the
 * parts share: the graph or the steps, the settings and the notices read it and change it through
 * the same object. The trigger and schedule panels and the run panel get the flow's id instead.
 */
import { Banner, Busy, Button, FailedState, Icon, takeLostFocus, useKeptFocus, useLoaded } from "@core";
import type { UiMode } from "@shared/bridge";
import { ArrowLeft, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useNavigate, useParams } from "react-router";
import { type Flow, readFlow } from "../../model";
import { Suggestions } from "../fields/suggestions";
import { FlowNodeEditor } from "../nodes/flow-node-editor";
import { FlowSchedulesPanel } from "../schedules/flow-schedules-panel";
import { FlowStepList } from "../steps/flow-step-list";
import { FlowTriggersPanel } from "../triggers/flow-triggers-panel";
import { pauses } from "./flow-draft";
import { FlowNotices } from "./flow-notices";
import { FlowSettings } from "./flow-settings";
import { RunPanel } from "./run-panel";
import { useFlowEditor } from "./use-flow-editor";
import "../flow-editor.css";

/**
 * Shown only while a complex graph is edited as steps. Saving in that mode builds the graph anew
 * from the steps, which loses the joins they can't express. Just looking does no harm: switching
 * back to the graph with the steps untouched brings the old nodes and edges back.
 */
const COMPLEX_TEXT =
  "This flow has a non-linear graph (merge points or back-edges) that the linear step editor cannot fully represent. You can still edit step content, but saving will re-wire the flow linearly by step order. Avoid saving if you need the original branching preserved.";

export interface FlowEditorPageProps {
  /** Else the address says which. */
  flowId?: string;
  /** Else it leads to the address of the list. */
  onBack?: () => void;
  /**
   * With "new" the heading also counts the nodes or steps, and the settings offer the limit of
   * iterations.
   */
  skin?: UiMode;
}

/** Where an administrator builds a flow, lets it run by itself and tries it. */
export function FlowEditorPage({ flowId, onBack, skin = "classic" }: FlowEditorPageProps) {
  const { id = "" } = useParams();
  const navigate = useNavigate();
  // A flow given by the caller wins over the one in the address.
  const chosen = flowId ?? id;
  // The flow's id travels along as navigation state, so the list can tell which flow was open.
  const back = onBack ?? (() => void navigate("/console/workflows", { state: { flowId: chosen } }));
  // One flow's answers must not arrive in another's editor.
  return <LoadedFlow key={chosen} flowId={chosen} onBack={back} skin={skin} />;
}

/**
 * FlowEditorPage has filled in every optional value by now, so the components below needn't handle
 * a missing one.
 */
type LoadedFlowProps = Required<FlowEditorPageProps>;

function LoadedFlow({ flowId, onBack, skin }: LoadedFlowProps) {
  const loaded = useLoaded(flowId, readFlow, { failure: "Failed to load flow" });
  // The value is asked for before the error, so a flow that is there stays on the page even if an
  // error is set too.
  if (loaded.value) {
    return (
      <Suggestions>
        <FlowEditorScreen flow={loaded.value} onBack={onBack} skin={skin} />
      </Suggestions>
    );
  }
  // Neither a value nor an error means that the first answer is still awaited.
  if (!loaded.error) {
    return (
      <main className="screen flow-waits">
        <Busy size="lg" label="Loading" />
      </main>
    );
  }
  return (
    <main className="screen flow-editor">
      <header className="screen-head">
        <BackButton onBack={onBack}>Back to Workflows</BackButton>
      </header>
      <FailedState onRetry={() => void loaded.reload()} retrying={loaded.loading}>
        {loaded.error}
      </FailedState>
    </main>
  );
}

/**
 * The title tells what a press does, since the text may say something else: above the editor it
 * reads "Edit Flow".
 */
const BackButton = ({ onBack, children }: { onBack: () => void; children: string }) => (
  <button ref={takeLostFocus} type="button" className="head-title" title="Back to Workflows" onClick={onBack}>
    <Icon icon={ArrowLeft} />
    {children}
  </button>
);

function FlowEditorScreen({ flow, onBack, skin }: Omit<LoadedFlowProps, "flowId"> & { flow: Flow }) {
  const editor = useFlowEditor(flow);
  const { draft, change, saving, saved, activating } = editor;
  const page = useKeptFocus<HTMLElement>();
  // The two panels report their counts through onChange. Until they do, both are 0 and the tag
  // reads MANUAL.
  const [triggers, setTriggers] = useState(0);
  const [schedules, setSchedules] = useState(0);
  // Edits are dropped before leaving, while this editor is still on the page. The failed screen
  // calls onBack directly, as it has no draft.
  const back = () => {
    editor.dropEdits();
    onBack();
  };
  // Read from the draft, so the panels follow a newly chosen status before it is saved.
  const isActive = draft.status === "active";
  const isGraph = draft.mode === "dag";
  // Triggers come before schedules: 2 triggers and 1 schedule give EVENT, no trigger and 1
  // schedule give SCHEDULED.
  const startedBy = triggers > 0 ? "event" : schedules > 0 ? "scheduled" : "manual";
  // Used by both forms: the graph editor gets it as its head, the steps show it above their list.
  const heading = (
    <>
      <h2>{isGraph ? "Graph" : "Steps"}</h2>
      {skin === "new" && <span className="faint">{isGraph ? draft.nodes.length : draft.steps.length}</span>}
    </>
  );
  return (
    <main ref={page} className="screen flow-editor">
      <header className="screen-head">
        <BackButton onBack={back}>Edit Flow</BackButton>
        <span className="head-topic grow cut">{draft.name}</span>
        <Button
          kind="primary"
          busy={saving}
          busyLabel={skin === "new" ? "Saving…" : "Saving..."}
          disabled={activating !== null}
          onClick={() => editor.save()}
        >
          {saved ? "Saved" : "Save"}
        </Button>
      </header>
      <div className="flow-page scroll">
        <FlowNotices editor={editor} />
        {isGraph ? (
          <FlowNodeEditor
            nodes={draft.nodes}
            edges={draft.edges}
            onChange={(nodes, edges) => change({ nodes, edges })}
            head={heading}
          />
        ) : (
          <>
            {draft.complex && (
              <Banner icon={TriangleAlert} className="flow-complex">
                {COMPLEX_TEXT}
              </Banner>
            )}
            <div className="flow-body scroll">
              <header className="flow-part">{heading}</header>
              <FlowStepList steps={draft.steps} onChange={(steps) => change({ steps })} skin={skin} />
            </div>
          </>
        )}
        <aside className="flow-about scroll" aria-label="Flow">
          <FlowSettings editor={editor} skin={skin} />
          <section aria-label="Trigger">
            <header className="flow-part">
              <h2>Trigger</h2>
              <span className="flow-tag">{startedBy.toUpperCase()}</span>
            </header>
            <p className="meta">
              Run on demand with <b>Run manually</b> below, or add a recurring/one-shot schedule.
            </p>
            <h3>Event triggers</h3>
            <FlowTriggersPanel flowId={flow.id} flowActive={isActive} onChange={setTriggers} />
            <h3>Schedule</h3>
            <FlowSchedulesPanel flowId={flow.id} flowActive={isActive} onChange={setSchedules} />
            <p className="meta">Form-submit &amp; record-change (list/board) triggers are coming.</p>
          </section>
          <RunPanel flowId={flow.id} durable={pauses(draft)} />
        </aside>
      </div>
    </main>
  );
}
