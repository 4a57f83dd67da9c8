/*
 * Offers the choice of who runs a repeating mission and keeps no state: the caller holds the value
 * and must store what `onChange` reports, or the selection will not move.
 */
import { Labelled, Select } from "@core";
import type { ScheduleRunnerList } from "./mission-schedule";
import { scheduleRunnerOptions } from "./schedule-texts";

export interface ScheduleRunnerSelectProps {
  list: ScheduleRunnerList;
  /** Empty for automatic. */
  value: string;
  onChange: (value: string) => void;
  disabled?: boolean;
}

/** Who runs a repeating mission. */
export const ScheduleRunnerSelect = ({ list, value, onChange, disabled }: ScheduleRunnerSelectProps) => (
  <Labelled label="Who runs it" className="grow">
    <Select options={scheduleRunnerOptions(list, value)} value={value} onChange={onChange} disabled={disabled} />
  </Labelled>
);
