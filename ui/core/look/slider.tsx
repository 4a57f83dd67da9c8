import type { ComponentProps, ReactNode } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface SliderProps extends Omit<ComponentProps<"input">, "type" | "value" | "onChange" | "min" | "max"> {
  /** Names it, before the slider. */
  label: ReactNode;
  min: number;
  max: number;
  value: number;
  onChange: (value: number) => void;
}

/** A number between two others, with the chosen one beside it. */
export const Slider = ({ label, min, max, value, onChange, className, ...rest }: SliderProps) => (
  <label className={mergeClassNames("slide", className)}>
    {label}
    <input
      type="range"
      min={min}
      max={max}
      value={value}
      style={{ "--at": (value - min) / (max - min) }}
      onChange={(event) => onChange(event.target.valueAsNumber)}
      {...rest}
    />
    <output>{value}</output>
  </label>
);
