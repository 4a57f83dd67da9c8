/*
 * Draws one button for each actor filter and reports a press through onChange. It holds no state,
 * so the pressed button changes when the caller passes the new choice back as value.
 */
import { Count } from "@core";
import type { Skin } from "../../channels";
import { ACTOR_FILTERS, type ActorFilter, type ActorKind } from "./actor-filter";

export interface ActorFilterToggleProps {
  value: ActorFilter;
  onChange: (filter: ActorFilter) => void;
  /** What is new, by who did it. */
  counts?: Record<ActorKind, number>;
  /**
   * Changes class names alone; the buttons and their behaviour are the same in both skins.
   */
  skin?: Skin;
}

/**
 * A kind without a count, or no counts at all, is passed on as 0, while the button for everyone
 * gets no count.
 */
export function ActorFilterToggle({ value, onChange, counts, skin = "classic" }: ActorFilterToggleProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as this row
    <span
      className={skin === "new" ? "seg quiet" : "act-chips"}
      role="group"
      aria-label="Filter activity by actor"
      data-testid="activity-actor-toggle"
    >
      {ACTOR_FILTERS.map((filter) => (
        <button
          key={filter.value}
          type="button"
          className={skin === "new" ? undefined : "chip"}
          title={filter.title}
          aria-pressed={filter.value === value}
          data-actor={filter.value}
          onClick={() => onChange(filter.value)}
        >
          {filter.label}
          {filter.value !== "all" && <Count value={counts?.[filter.value] ?? 0} />}
        </button>
      ))}
    </span>
  );
}
