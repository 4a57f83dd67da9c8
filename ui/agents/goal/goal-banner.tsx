/*
 * Shows the state of a GoalRunner above the chat: the running turn while a goal is active, then
 * the reason it ended. It draws from the runner's store and sends stopping and dismissing back to
 * the runner; only whether the list of checks is open is kept here. Dismissing is offered once the
 * goal is no longer active, stopping only before that.
 */
import { Banner, Button, countText, thenWriteOn } from "@core";
import { Target } from "lucide-react";
import { useId, useState } from "react";
import { useStore } from "zustand";
import type { GoalCheck, GoalRunner } from "./goal-runner";
import "./goal-banner.css";

const VERDICTS = { true: "✓ met", false: "■ stopped" };

/**
 * A check without a verdict shows its turn number instead of met or stopped.
 */
const verdictOf = ({ turn, met }: GoalCheck): string =>
  met === undefined ? `turn ${turn}` : VERDICTS[met ? "true" : "false"];

/** How far the agent is on its way to the goal, and how that ended. */
export function GoalBanner({ runner }: { runner: GoalRunner }) {
  const { active, turns, reason, history } = useStore(runner.state);
  const [open, setOpen] = useState(false);
  // Ties the button to its list; aria-controls is set only while the list is open, as the id is
  // not on the page otherwise.
  const listId = useId();
  // Comes after the hooks, which have to run on every render. A goal that ended without a reason
  // leaves nothing to show.
  if (!active && !reason) return null;
  return (
    <>
      <Banner
        icon={Target}
        onDismiss={active ? undefined : thenWriteOn(() => runner.dismiss())}
        action={
          <>
            {history.length > 0 && (
              <Button
                kind="quiet"
                small
                title="Per-turn evaluator verdicts"
                aria-expanded={open}
                aria-controls={open ? listId : undefined}
                onClick={() => setOpen(!open)}
              >
                {countText(history.length, "evaluator check")}
              </Button>
            )}
            {active && (
              <Button
                kind="quiet"
                small
                title="Clear goal (/goal clear)"
                onClick={thenWriteOn(() => runner.setGoal(null))}
              >
                Stop
              </Button>
            )}
          </>
        }
      >
        {active ? (
          <>
            Goal active · turn {turns}
            {reason && <span className="faint"> · {reason}</span>}
          </>
        ) : (
          reason
        )}
      </Banner>
      {open && (
        <ol id={listId} className="goal-checks">
          {history.map((check, index) => (
            <li key={index}>
              <b className="strong">{verdictOf(check)}</b> {check.reason}
            </li>
          ))}
        </ol>
      )}
    </>
  );
}
