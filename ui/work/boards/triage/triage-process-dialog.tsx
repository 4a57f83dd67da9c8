import { Button, DialogLine, Field, FieldNote, FormDialog, Labelled, Select, TextArea } from "@core";
import { AlarmClock, Check, Copy, type LucideIcon, X } from "lucide-react";
import { useState } from "react";
import { assigneeOptions } from "../../../channels";
import {
  type CrewlineAgent,
  type CrewlineTriageItem,
  isAssignableAgent,
  TASK_PRIORITIES,
  type TriageAction,
} from "../../../crewline";
import {
  assigneeHint,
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

export const PRIORITY_CHOICES = TASK_PRIORITIES.map((value) => ({ value, label: value }));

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
  const { action, item, agents, email = "unknown", onProcess, onClose } = props;
  const [fields, setFields] = useState(() => fieldsOf(item, agents));
  const set = (changed: Partial<TriageFields>) => setFields((before) => ({ ...before, ...changed }));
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
      send={() => onProcess(triageAnswer(action, fields, email))}
      onClose={onClose}
    >
      <p className="dialog-words triage-about">{item.title}</p>
      {action === "accept" && (
        <>
          <DialogLine>
            <Labelled label="Assign to" note={assigneeHint(hints?.suggestedAssignee)}>
              <Select
                options={assigneeOptions(agents, "")}
                value={fields.assignee}
                onChange={(assignee) => set({ assignee })}
              />
            </Labelled>
          </DialogLine>
          <DialogLine>
            <Labelled label="Priority">
              <Select
                options={[{ value: "", label: "Keep current" }, ...PRIORITY_CHOICES]}
                value={fields.priority}
                onChange={(priority) => set({ priority })}
              />
            </Labelled>
          </DialogLine>
          <DialogLine>
            <Labelled label="Additional labels">
              <Field
                placeholder="comma, separated"
                value={fields.labels}
                onChange={(event) => set({ labels: event.target.value })}
              />
            </Labelled>
          </DialogLine>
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
        <DialogLine>
          <Labelled label="Reason (optional)">
            <TextArea
              rows={3}
              placeholder="Why is this being declined?"
              value={fields.reason}
              onChange={(event) => set({ reason: event.target.value })}
            />
          </Labelled>
        </DialogLine>
      )}
      {action === "duplicate" && (
        <>
          <DialogLine>
            <Labelled label="Duplicate of task id">
              <Field
                required
                placeholder="TASK-12 / task id"
                value={fields.duplicateOf}
                onChange={(event) => set({ duplicateOf: event.target.value })}
              />
            </Labelled>
          </DialogLine>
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
            <Labelled label="Snooze for">
              <Select options={SNOOZE_CHOICES} value={fields.hours} onChange={(hours) => set({ hours })} />
            </Labelled>
          </DialogLine>
          <DialogLine>
            <Labelled label="Note (optional)">
              <Field
                placeholder="Waiting on…"
                value={fields.note}
                onChange={(event) => set({ note: event.target.value })}
              />
            </Labelled>
          </DialogLine>
        </>
      )}
    </FormDialog>
  );
}
