/*
 * Draws one button for each mode and marks the one that the caller names; it has no state, so the
 * mark moves only when the caller passes a new `mode`.
 */
import { mergeClassNames } from "@core";

export type ChatMode = "chat" | "autonomous" | "plan_execute";

/**
 * The buttons stand in this order.
 */
export const CHAT_MODES: readonly { id: ChatMode; label: string; tooltip: string }[] = [
  { id: "chat", label: "Chat", tooltip: "Standard chat — single response" },
  { id: "autonomous", label: "Auto", tooltip: "Autonomous — multi-step ReAct loop" },
  { id: "plan_execute", label: "Plan", tooltip: "Plan & Execute — structured steps" },
];

export interface ChatModeToggleProps {
  mode: ChatMode;
  /**
   * A click on the mode that is already set calls this as well.
   */
  onModeChange: (mode: ChatMode) => void;
  className?: string;
}

/** How the agent works on the next messages. */
export const ChatModeToggle = ({ mode, onModeChange, className }: ChatModeToggleProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend
  <span role="group" aria-label="Mode" className={mergeClassNames("seg quiet", className)}>
    {CHAT_MODES.map(({ id, label, tooltip }) => (
      <button key={id} type="button" title={tooltip} aria-pressed={id === mode} onClick={() => onModeChange(id)}>
        {label}
      </button>
    ))}
  </span>
);
