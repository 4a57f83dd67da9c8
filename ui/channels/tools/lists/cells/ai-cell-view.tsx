/*
 * Shows one cell that an agent fills, in one of five forms: running, failed, empty without a way
 * to run, empty with a "Run" button, or its text. The state of a run goes before the value, so an
 * older text is hidden while a new run is on or has failed. Without `run` the cell can only be
 * read.
 */
import { Busy, Button, Icon, IconButton, LinkButton, recordOf } from "@core";
import { CircleAlert, Play, RotateCw } from "lucide-react";
import { aiCellText, inALine } from "../record";

/** What a run of one cell has come to; a cell without any is idle. */
export type AiRunState = { status: "running" } | { status: "error"; error: string };

export interface AiCellRun {
  start: () => void;
  state: AiRunState | undefined;
}

function costTitle(tokens: number, model: unknown): string {
  const estimate = `~${tokens} tokens — rough estimate from text length, not billed`;
  return typeof model === "string" && model ? `${estimate} · ${model}` : estimate;
}

/** What an agent has written into a cell, or the way to have it written. */
export function AiCellView({ value, run }: { value: unknown; run?: AiCellRun }) {
  if (run?.state?.status === "running") {
    return (
      <span className="list-ai tone-working" role="status">
        <Busy />
        Running…
      </span>
    );
  }
  // "running" has returned above, so any state left is an error; an empty message becomes "Run
  // failed".
  if (run?.state) {
    const error = run.state.error || "Run failed";
    return (
      <span className="list-ai tone-danger">
        <Icon icon={CircleAlert} size="sm" />
        <span className="list-ai-failure cut" title={error}>
          {error}
        </span>
        <LinkButton onClick={run.start}>Retry</LinkButton>
      </span>
    );
  }
  const text = inALine(aiCellText(value));
  if (!text && !run) return <span className="faint">—</span>;
  // Past this point there is a text.
  if (!text && run) {
    return (
      <span className="list-ai">
        <Button kind="quiet" small flush icon={Play} onClick={run.start}>
          Run
        </Button>
      </span>
    );
  }
  // The estimate and the model come from the stored value itself; the cost is shown only if the
  // estimate is a number, and 120 reads "~120t".
  const { estTokens, model } = recordOf(value);
  return (
    <span className="list-ai">
      <span className="cut" title={text}>
        {text}
      </span>
      {typeof estTokens === "number" && (
        <span className="list-ai-cost" title={costTitle(estTokens, model)}>{`~${estTokens}t`}</span>
      )}
      {run && <IconButton icon={RotateCw} size="sm" label="Re-run" className="list-ai-again" onClick={run.start} />}
    </span>
  );
}
