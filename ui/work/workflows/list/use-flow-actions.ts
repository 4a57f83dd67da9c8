/*
 * Changes the status of flows, runs them and deletes them on behalf of the list. After a
 * successful change of status or a deletion, the rows shared under `AGENT_FLOWS` are edited in
 * place of a new load, so other users of that list see it too. Status changes go one at a time
 * through a lock, whereas runs of different flows may overlap.
 */
import { askConfirm, askText, changeShared, failureText, showNotice } from "@core";
import { Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import {
  ACTIVATION_PROGRESS_TEXTS,
  AGENT_FLOWS,
  activateFlow,
  activationFailureText,
  deactivateFlow,
  deleteFlow,
  type FlowRow,
  requestActivationStep,
  runFlow,
} from "../model";

/**
 * In characters of the answer's JSON text, which can be far too long for the title of a notice.
 */
const SHOWN_ANSWER = 200;

export interface FlowActions {
  /** The flow whose status changes, and what that is at. One at a time. */
  changing: { id: string; label: string } | null;
  error: string | null;
  isRunning: (id: string) => boolean;
  flip: (flow: FlowRow) => void;
  run: (flow: FlowRow) => void;
  remove: (flow: FlowRow) => void;
}

/** What can be done with a flow from the list. */
export function useFlowActions(agentId: string | null): FlowActions {
  const [changing, setChanging] = useState<FlowActions["changing"]>(null);
  const [error, setError] = useState<string | null>(null);
  const [runs, setRuns] = useState<readonly string[]>([]);
  // A ref and not state: it changes at once, so a second click before the next render is already
  // turned away.
  const busy = useRef(false);
  // Does nothing without an agent, as there is no list to edit then.
  const change = (update: (rows: FlowRow[]) => FlowRow[]) => agentId && changeShared(AGENT_FLOWS, agentId, update);
  const setStatus = (id: string, status: FlowRow["status"]) =>
    change((rows) => rows.map((row) => (row.id === id ? { ...row, status } : row)));

  const flip = async ({ id, name, status }: FlowRow) => {
    if (busy.current) return;
    busy.current = true;
    setError(null);
    const showLabel = (label: string) => setChanging({ id, label });
    try {
      if (status === "active") {
        showLabel("Deactivating…");
        await deactivateFlow(id);
        setStatus(id, "draft");
      } else {
        const result = await activateFlow(requestActivationStep(id), (step) =>
          showLabel(ACTIVATION_PROGRESS_TEXTS[step]),
        );
        // A failed activation comes back as a result. Throwing its text sends it down the same
        // path as a failed request, and the status stays as it was.
        if (!result.ok) throw new Error(activationFailureText(result));
        setStatus(id, "active");
      }
    } catch (failure) {
      setError(`${name}: ${failureText(failure, "Status change failed")}`);
    } finally {
      busy.current = false;
      setChanging(null);
    }
  };

  const run = async ({ id }: FlowRow) => {
    const message = await askText({ title: "Enter message to execute flow:", confirmLabel: "Run" });
    // No message, no run: an empty answer ends it here.
    if (!message) return;
    // Updates from the previous list, as another run may start or end while this one waits.
    setRuns((held) => [...held, id]);
    try {
      const answer = await runFlow(id, message);
      void showNotice({ title: `Flow executed: ${JSON.stringify(answer).slice(0, SHOWN_ANSWER)}` });
    } catch (failure) {
      void showNotice({ title: "Execution failed", message: failureText(failure) });
    } finally {
      setRuns((held) => held.filter((other) => other !== id));
    }
  };

  const remove = async ({ id, name }: FlowRow) => {
    const isDeleted = await askConfirm({
      title: "Delete this flow?",
      message: name,
      confirmLabel: "Delete",
      variant: "destructive",
      icon: Trash2,
      act: () => deleteFlow(id),
    });
    // The deletion itself runs as the dialog's `act`; the row goes once the dialog reports
    // success.
    if (isDeleted) change((rows) => rows.filter((row) => row.id !== id));
  };

  return {
    changing,
    error,
    isRunning: (id) => runs.includes(id),
    flip: (flow) => void flip(flow),
    run: (flow) => void run(flow),
    remove: (flow) => void remove(flow),
  };
}
