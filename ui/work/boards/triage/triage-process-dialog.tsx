import { Button, DialogLine, dropKeptText, FieldNote, FormDialog, useKeptForm } from "@core";
import { AlarmClock, Check, Copy, type LucideIcon, X } from "lucide-react";
import { assigneeOptions } from "../../../channels";
import { type CrewlineAgent, type CrewlineTriageItem, isAssignableAgent, type TriageAction } from "../../../crewline";
import { Choice, TextLine } from "./triage-lines";
import {
  assigneeHint,
  PRIORITY_CHOICES,
  SNOOZE_CHOICES,
  TRIAGE_ACTIONS,
  type TriageFields,
  type TriageStep,
  triageAnswer,
  withLabel,
  withSureness,
} from "./triage-rules";

const ICONS: Readonly<Record<TriageStep, LucideIcon>> = {
  accept: Check,
  decline: X,
  duplicate: Copy,
  snooze: AlarmClock,
};

export interface TriageProcessDialogProps {
  action: TriageStep;
  item: CrewlineTriageItem;
  agents: readonly CrewlineAgent[];
  /** Who decides. */
  email: string | undefined;
  onProcess: (answer: TriageAction) => Promise<unknown>;
  onClose: () => void;
}

/** What the dialog begins with: what was suggested, else what the item says. */
function fieldsOf({ aiSuggestions, ...item }: CrewlineTriageItem, agents: readonly CrewlineAgent[]): TriageFields {
  const wanted = aiSuggestions?.suggestedAssignee?.agentId || item.assignedAgentId;
  const assignee = agents.find((agent) => agent.id === wanted && isAssignableAgent(agent))?.id ?? "";
  const priority = aiSuggestions?.suggestedPriority?.priority || item.priority || "";
  return { assignee, priority, labels: "", reason: "", duplicateOf: "", hours: "24", note: "" };
}

export function TriageProcessDialog(props: TriageProcessDialogProps) {
  const { action, item, agents, email = "unknown", onProcess } = props;
  const name = `${action}:${item.id}`;
  const [fields, set] = useKeptForm(name, () => fieldsOf(item, agents));
  const onClose = () => {
    dropKeptText(name);
    props.onClose();
  };
  const hints = item.aiSuggestions;
  const duplicates = hints?.possibleDuplicates ?? [];
  const suggestedLabels = hints?.suggestedLabels ?? [];
  const { title, submit } = TRIAGE_ACTIONS[action];
  const isReady = action !== "duplicate" || fields.duplicateOf.trim() !== "";

  return (
    <FormDialog
      icon={ICONS[action]}
      title={title}
      acts={<Button onClick={onClose}>Cancel</Button>}
      submitLabel={submit}
      busyLabel="Working…"
      isReady={isReady}
      check={() => (isReady ? null : "A duplicate-of task id is required.")}
      failure="Failed to process the item."
      send={() => onProcess(triageAnswer(action, fields, email))}
      onClose={onClose}
    >
      <p className="dialog-words triage-about">{item.title}</p>
      {action === "accept" && (
        <>
          <DialogLine>
            <Choice
              label="Assign to"
              note={assigneeHint(hints?.suggestedAssignee)}
              options={assigneeOptions(agents, "")}
              value={fields.assignee}
              onChange={(assignee) => set({ assignee })}
            />
          </DialogLine>
          <DialogLine>
            <Choice
              label="Priority"
              options={[{ value: "", label: "Keep current" }, ...PRIORITY_CHOICES]}
              value={fields.priority}
              onChange={(priority) => set({ priority })}
            />
          </DialogLine>
          <TextLine
            label="Additional labels"
            placeholder="comma, separated"
            value={fields.labels}
            onChange={(labels) => set({ labels })}
          />
          {suggestedLabels.length > 0 && (
            <div className="dialog-words acts triage-picks">
              {suggestedLabels.map((label) => (
                <button
                  key={label}
                  type="button"
                  className="chip"
                  onClick={() => set({ labels: withLabel(fields.labels, label) })}
                >
                  {`+ ${label}`}
                </button>
              ))}
            </div>
          )}
        </>
      )}
      {action === "decline" && (
        <TextLine
          data-autofocus
          rows={3}
          label="Reason (optional)"
          placeholder="Why is this being declined?"
          maxLength={2000}
          value={fields.reason}
          onChange={(reason) => set({ reason })}
        />
      )}
      {action === "duplicate" && (
        <>
          <TextLine
            data-autofocus
            required
            label="Duplicate of task id"
            placeholder="TASK-12 / task id"
            value={fields.duplicateOf}
            onChange={(duplicateOf) => set({ duplicateOf })}
          />
          {duplicates.length > 0 && (
            <div className="dialog-words triage-picks">
              <FieldNote>AI possible duplicates:</FieldNote>
              {duplicates.map(({ taskId, title: name, similarity }) => (
                <Button key={taskId} kind="quiet" small flush onClick={() => set({ duplicateOf: taskId })}>
                  <span className="cut">{withSureness(name || taskId, similarity)}</span>
                </Button>
              ))}
            </div>
          )}
        </>
      )}
      {action === "snooze" && (
        <>
          <DialogLine>
            <Choice
              label="Snooze for"
              options={SNOOZE_CHOICES}
              value={fields.hours}
              onChange={(hours) => set({ hours })}
            />
          </DialogLine>
          <TextLine
            label="Note (optional)"
            placeholder="Waiting on…"
            maxLength={2000}
            value={fields.note}
            onChange={(note) => set({ note })}
          />
        </>
      )}
    </FormDialog>
  );
}
