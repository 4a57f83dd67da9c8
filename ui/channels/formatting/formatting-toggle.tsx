import { Tooltip } from "@core";
import { keepFocus } from "./formatting-toolbar";

export interface FormattingToggleProps {
  on: boolean;
  /** The toolbar's id. */
  controls: string;
  onToggle: () => void;
}

export const FormattingToggle = ({ on, controls, onToggle }: FormattingToggleProps) => (
  <Tooltip label={on ? "Hide formatting" : "Show formatting"}>
    <button
      type="button"
      className="icon-btn"
      aria-label="Formatting"
      aria-pressed={on}
      aria-controls={controls}
      onMouseDown={keepFocus}
      onClick={onToggle}
    >
      Aa
    </button>
  </Tooltip>
);
