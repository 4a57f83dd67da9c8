/*
 * Draws the button that names the shared context, from two sources: the live view context and the
 * outcome of the last turn, which comes through React context. A click dismisses the context in
 * the store, and the chip then goes away by itself.
 */
import { Icon, mergeClassNames } from "@core";
import { Eye, EyeOff, X } from "lucide-react";
import { useContext } from "react";
import { useViewContext, ViewContextOutcomeContext } from "./use-view-context-fetch";
import { dismissViewContext, viewContextLabel } from "./view-context";
import { viewContextChipMode } from "./view-context-outcome";
import "./view-context-chip.css";

/** Above the message box: what the agent is told of the screen, and the way to stop that. */
export function ViewContextChip() {
  // Null after a dismissal too, which is how a click removes the chip.
  const context = useViewContext();
  const outcome = useContext(ViewContextOutcomeContext);
  // Only a "skipped" outcome for these same ids gives "not-shared". Before the first answer, or
  // once the user has moved on, the mode is "shared".
  const mode = viewContextChipMode(context, outcome);
  if (!context || mode === "hidden") return null;
  const label = viewContextLabel(context);
  const isShared = mode === "shared";
  return (
    <button
      type="button"
      className={mergeClassNames("chip view-context", !isShared && "not-shared")}
      data-testid="view-context-chip"
      data-mode={mode}
      title={
        isShared
          ? `The agent can see ${label} for this message. Click to stop sharing it.`
          : `This agent did not receive ${label}. Click to stop sending it.`
      }
      aria-label={
        isShared
          ? `Using ${label}. Click to stop sharing it with the agent.`
          : `Not shared with this agent: ${label}. Click to stop sending it.`
      }
      onClick={dismissViewContext}
    >
      <Icon icon={isShared ? Eye : EyeOff} size="sm" />
      {isShared ? (
        <span className="cut">
          Using: <b className="strong">{label}</b>
        </span>
      ) : (
        "Not shared with this agent"
      )}
      <Icon icon={X} size="sm" />
    </button>
  );
}
