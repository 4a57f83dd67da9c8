import { type ViewContext, type ViewContextIds, viewContextKey } from "./view-context";

export const VIEW_CONTEXT_HEADER = "X-View-Context";

const STATUSES = ["applied", "skipped", "none"] as const;

/** Whether an agent was told what the user looks at. */
export interface ViewContextOutcome {
  /** Of the ids that were sent; null when there were none. */
  key: string | null;
  status: (typeof STATUSES)[number] | "unknown";
}

export function viewContextOutcome(sent: ViewContextIds | null, header: string | null): ViewContextOutcome {
  const word = header?.trim().toLowerCase();
  const status = STATUSES.find((known) => known === word) ?? "unknown";
  return { key: sent && viewContextKey(sent), status };
}

export function viewContextChipMode(
  context: ViewContext | null,
  outcome: ViewContextOutcome | null,
): "hidden" | "shared" | "not-shared" {
  if (!context) return "hidden";
  const isItsOutcome = outcome?.key === viewContextKey(context.ids);
  return isItsOutcome && outcome.status === "skipped" ? "not-shared" : "shared";
}
