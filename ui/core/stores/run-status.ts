/** A run as the list of the latest runs has it. Times are compared as text. */
export interface ExecutionSummary {
  /** The trace's id. */
  id: string;
  agent_id: string;
  status: string;
  created_at: string;
}

const FAILED = ["failed", "timeout"];
const TERMINAL = ["completed", "handoff", "canceled", ...FAILED];
const WAITING = ["waiting", "awaiting_input"];

export const isRunFailed = ({ status }: ExecutionSummary): boolean => FAILED.includes(status);
export const isRunTerminal = ({ status }: ExecutionSummary): boolean => TERMINAL.includes(status);
export const isRunWaiting = ({ status }: Pick<ExecutionSummary, "status">): boolean => WAITING.includes(status);
