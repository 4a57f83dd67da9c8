/*
 * Draws the orchestrator's reports in a conversation, choosing the form by the kind in the data.
 * Whether the workspace frames context is present decides between two looks for finished steps,
 * failed steps and file changes: numbered rows and lists inside that view, short notes and chips
 * elsewhere. Plans also read the thread, to show whether a later report approved or rejected them.
 * Text from the data passes through sanitizeText with a length limit before it is drawn.
 */
import { countText, Icon, listOf, mergeClassNames, PickedChip, StateLabel, sanitizeText } from "@core";
import {
  Check,
  CircleAlert,
  FileText,
  FolderOpen,
  ListChecks,
  type LucideIcon,
  Minus,
  Pencil,
  Plus,
  Square,
  SquareCheck,
  SquareX,
  Wrench,
  X,
} from "lucide-react";
import type { ReactNode } from "react";
import { useThreadState } from "../chat-thread";
import { type Fields, filledText, isText } from "../wire-values";
import { diffPartKey, messagePartFrameId } from "./collect-workspace-frames";
import { planDecision } from "./plan-decision";
import { changesIn, type WorkspaceDiff, workspaceDiffOf } from "./workspace-frame";
import { useWorkspaceFrames } from "./workspace-frames-context";
import "./workspace-frames.css";

const CHANGES_SHOWN = 30;
const TITLE_MAX = 200;
const STEP_MAX = 500;

/**
 * Anything but text becomes an empty string, so callers can choose a fallback with || or leave the
 * piece out with &&.
 */
const said = (value: unknown, limit = STEP_MAX): string => (isText(value) ? sanitizeText(value, limit) : "");
/**
 * Steps are counted from zero in the data and from one on screen: index 2 reads as step 3. Without
 * a numeric index it says 1.
 */
const stepNumber = ({ step_index: index }: Fields): number => (typeof index === "number" ? index + 1 : 1);

export interface OssenDataPartViewProps {
  /** The message that the part belongs to. */
  messageId: string;
  /**
   * Null draws nothing.
   */
  data: Fields | null;
}

/** What the orchestrator reports beside its words. */
export function OssenDataPartView({ messageId, data }: OssenDataPartViewProps) {
  // Stands before the early return because React needs the same hooks to run on each render.
  const isInOssenView = useWorkspaceFrames() !== null;
  if (!data) return null;
  switch (data["kind"]) {
    case "plan_review_request":
      return <ExecutionPlan messageId={messageId} data={data} />;
    case "step_completed": {
      const text = said(data["step_text"]);
      if (isInOssenView) {
        return (
          <PlanRow icon={SquareCheck} tone="ok" label="Done" number={stepNumber(data)}>
            {text || `Step ${stepNumber(data)} completed`}
          </PlanRow>
        );
      }
      return (
        <Note icon={Check} tone="ok">
          Step <b className="strong">{stepNumber(data)}</b>
          {text && ` — ${text}`}
        </Note>
      );
    }
    case "step_error": {
      const text = said(data["error"]);
      if (isInOssenView) {
        return (
          <PlanRow icon={SquareX} tone="danger" label="Failed" number={stepNumber(data)}>
            <span className="tone-danger">{text || "Step failed"}</span>
          </PlanRow>
        );
      }
      return (
        <Note icon={X} tone="danger">
          <span className="tone-danger">
            Step {stepNumber(data)} failed{text && `: ${text}`}
          </span>
        </Note>
      );
    }
    case "workspace_diff": {
      const diff = workspaceDiffOf(data);
      // A report that gives no readable diff draws nothing; walkWorkspaceFrames makes no frame for
      // it either.
      if (!diff) return null;
      // Null without a numeric step index. The walker then numbers the frame by its position,
      // which is not known here, so the rows are drawn without a press.
      const key = diffPartKey(data["step_index"]);
      if (!isInOssenView) return <ChangeChips diff={diff} />;
      return <WorkspaceChanges diff={diff} frameId={key && messagePartFrameId(messageId, key)} />;
    }
    case "execution_mode":
      return (
        <Pill>
          Mode: {said(data["mode"]).toUpperCase()}
          {data["classified_by"] ? ` · ${said(data["classified_by"])}` : ""}
        </Pill>
      );
    case "plan_modified":
      return <p className="ossen-note">📋 {said(data["details"]) || said(data["action"])}</p>;
    // Only tells of the request and offers no buttons. The id is cut to its first eight
    // characters.
    case "approval_request":
      return (
        <Notice icon={CircleAlert}>
          Approval required: <code className="mono">{said(data["tool_name"])}</code>
          <p className="meta">Approve in-app to continue (request {said(data["request_id"]).slice(0, 8)}).</p>
        </Notice>
      );
    case "human_input_request":
      return (
        <Notice icon={CircleAlert}>
          {said(data["question"])}
          <div className="ossen-chips">
            {listOf(data["options"]).map((option, index) => (
              <PickedChip key={index}>{said(option)}</PickedChip>
            ))}
          </div>
        </Notice>
      );
    case "approval_response": {
      // Only the boolean true approves; a missing value or the text "true" reads as rejected.
      const approved = data["approved"] === true;
      const reason = said(data["reason"]);
      return (
        <Note icon={approved ? Check : X} tone={approved ? "ok" : "danger"}>
          {approved ? "approved" : "rejected"}
          {reason && ` — ${reason}`}
        </Note>
      );
    }
    case "artifact_created":
      // The id stands in for a missing title, and empty pieces are dropped so that no separator is
      // left alone.
      return (
        <Pill icon={FileText}>
          {[said(data["title"], TITLE_MAX) || said(data["artifact_id"]), said(data["artifact_type"])]
            .filter(Boolean)
            .join(" · ")}
        </Pill>
      );
    case "tool_called":
      return <Pill icon={Wrench}>{said(data["tool_name"])}</Pill>;
    // A kind not listed here is passed over in silence, so a new one needs its own case.
    default:
      return null;
  }
}

/** The steps that the orchestrator means to take. */
function ExecutionPlan({ messageId, data }: { messageId: string; data: Fields }) {
  // Null while the plan waits, true when approved, false when rejected. planDecision finds the
  // plan among the reports by identity, so data has to be handed on as the same object and not as
  // a copy.
  const decision = useThreadState(({ messages }) => planDecision(messages, messageId, data));
  const isInOssenView = useWorkspaceFrames() !== null;
  const title = filledText(said(data["plan_title"], TITLE_MAX)) ?? (isInOssenView ? "Execution plan" : "Plan");
  return (
    <section className="plan" aria-label={title}>
      <div className="plan-title on-edge">
        <span className="gut">
          <Icon icon={ListChecks} />
        </span>
        <b className="strong grow">{title}</b>
        {decision === null ? (
          <StateLabel>awaiting approval</StateLabel>
        ) : (
          <span className="state">
            <Icon icon={decision ? Check : X} size="sm" className={decision ? "tone-ok" : "tone-danger"} />
            {decision ? "approved" : "rejected"}
          </span>
        )}
      </div>
      <ol>
        {listOf(data["steps"]).map((step, index) => (
          <PlanRow key={index} icon={Square} number={index + 1}>
            {said(step)}
          </PlanRow>
        ))}
      </ol>
    </section>
  );
}

interface PlanRowProps {
  icon: LucideIcon;
  tone?: "ok" | "danger";
  /** What the box says. */
  label?: string;
  number: number;
  children: ReactNode;
}

/**
 * The label also picks the element: with one the row is a div, without one a list item. A row
 * without a label therefore belongs inside a list, as in ExecutionPlan.
 */
function PlanRow({ icon, tone, label, number, children }: PlanRowProps) {
  const row = (
    <>
      <span className={mergeClassNames("gut", tone && `tone-${tone}`)}>
        <Icon icon={icon} label={label} />
      </span>
      <span className="plan-n">{number}</span>
      <span className="plan-words">{children}</span>
    </>
  );
  // A result stands by itself; what is planned stands in the plan's list.
  return label ? <div className="on-edge plan-row">{row}</div> : <li className="on-edge plan-row">{row}</li>;
}

/**
 * Typed by the keys of WorkspaceDiff, so a new sort of change does not compile until it has an
 * icon here and a tone below.
 */
const CHANGE_ICONS: Record<keyof WorkspaceDiff, LucideIcon> = { created: Plus, modified: Pencil, deleted: Minus };
const CHANGE_TONES: Record<keyof WorkspaceDiff, string> = {
  created: "tone-ok",
  modified: "tone-attention",
  deleted: "tone-danger",
};

/** The files that a step has changed. With a frame's id, each leads to the computer. */
function WorkspaceChanges({ diff, frameId }: { diff: WorkspaceDiff; frameId: string | null }) {
  const frames = useWorkspaceFrames();
  const changes = changesIn(diff);
  // With 34 changes, 30 rows are drawn and the last line says 4 more. With 30 or fewer this is
  // zero or negative and the line is left out.
  const more = changes.length - CHANGES_SHOWN;
  return (
    <div className="changes">
      <div className="on-edge">
        <span className="gut">
          <Icon icon={FolderOpen} />
        </span>
        Workspace changes · {countText(changes.length, "item")}
      </div>
      {changes.slice(0, CHANGES_SHOWN).map(({ path, how }, index) => {
        const row = (
          <>
            <span className="gut">
              <Icon icon={CHANGE_ICONS[how]} />
            </span>
            <span className="frame-what cut">{sanitizeText(path, TITLE_MAX)}</span>
            <StateLabel>{how}</StateLabel>
          </>
        );
        // Without a frame to open, the row is a plain div, so that it does not look or act like a
        // button.
        if (!frameId) {
          return (
            <div key={index} className="frame">
              {row}
            </div>
          );
        }
        // The whole list belongs to one step, so each of its rows opens the same frame.
        return (
          <button
            key={index}
            type="button"
            className="frame"
            title="Open in Ossen's Computer"
            onClick={() => frames?.openFrame(frameId)}
          >
            {row}
          </button>
        );
      })}
      {more > 0 && <div className="meta">+{more} more items</div>}
    </div>
  );
}

/**
 * Shows all changes, without the limit of the longer list. The sort of change appears only as an
 * icon here, so the icon carries it as its label.
 */
const ChangeChips = ({ diff }: { diff: WorkspaceDiff }) => (
  <div className="ossen-chips">
    {changesIn(diff).map(({ path, how }, index) => (
      <PickedChip key={index}>
        <Icon icon={CHANGE_ICONS[how]} size="sm" label={how} className={CHANGE_TONES[how]} />
        <span className="cut">{sanitizeText(path, TITLE_MAX)}</span>
      </PickedChip>
    ))}
  </div>
);

const Pill = ({ icon, children }: { icon?: LucideIcon; children: ReactNode }) => (
  <div className="ossen-chips">
    <PickedChip>
      {icon && <Icon icon={icon} size="sm" />}
      <span className="cut">{children}</span>
    </PickedChip>
  </div>
);

/**
 * A paragraph, so its children have to be inline content.
 */
const Note = ({ icon, tone, children }: { icon: LucideIcon; tone: "ok" | "danger"; children: ReactNode }) => (
  <p className="ossen-note on-edge">
    <span className={`gut tone-${tone}`}>
      <Icon icon={icon} />
    </span>
    {children}
  </p>
);

/**
 * A div and not a paragraph, since callers put paragraphs and chip rows inside it.
 */
const Notice = ({ icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <div className="ossen-notice on-edge">
    <span className="gut tone-attention">
      <Icon icon={icon} />
    </span>
    {children}
  </div>
);
