/*
 * Draws the steps of an agent as an ordered list under a count, or a short explanation when there
 * are none. It keeps no state. A step's type picks its icon and its status picks the word read out
 * for that icon.
 */
import { Clamp, countText, EmptyState, Icon, mergeClassNames, StateLabel } from "@core";
import { Check, ListChecks, X } from "lucide-react";
import type { AgentExecutionStep } from "./execution-steps";

/** A step that is neither done nor failed is a dot. */
const MARKS = { tool_call: undefined, tool_result: Check, error: X };
/**
 * Keyed by status, unlike the marks above, which are keyed by type.
 */
const MARK_WORDS = { running: "Running", complete: "Done", error: "Failed" };

export function ExecutionTimeline({ steps }: { steps: readonly AgentExecutionStep[] }) {
  if (steps.length === 0) {
    return (
      <EmptyState icon={ListChecks} title="No execution activity">
        Tool calls the agent makes appear here as it works.
      </EmptyState>
    );
  }
  // One running step anywhere in the list is enough for the "Running" label, not just the last.
  return (
    <>
      <div className="panel-cap">
        <span>{countText(steps.length, "step")}</span>
        {steps.some(({ status }) => status === "running") && <StateLabel tone="working">Running</StateLabel>}
      </div>
      <ol className="trail">
        {steps.map(({ id, type, status, label, detail }) => {
          // Undefined for a "tool_call": the span then stays empty and gets the class "now", and
          // its aria-label is what tells the state.
          const mark = MARKS[type];
          return (
            <li key={id}>
              <div className="tool">
                <span
                  className={mergeClassNames("tool-mark", type === "error" && "failed", !mark && "now")}
                  role="img"
                  aria-label={MARK_WORDS[status]}
                >
                  {mark && <Icon icon={mark} />}
                </span>
                <span className="cut">{label}</span>
              </div>
              {detail && (
                <Clamp as="div" className="peek">
                  {detail}
                </Clamp>
              )}
            </li>
          );
        })}
      </ol>
    </>
  );
}
