import type { OkOrError } from "@shared/bridge";

/** For whoever shows a failure as one. Without the desktop app there is nobody to answer. */
export async function orRaise(outcome: Promise<OkOrError> | undefined): Promise<void> {
  const answer = await outcome;
  if (!answer) throw new Error("Open the desktop app to use this tool.");
  if (!answer.ok) throw new Error(answer.error ?? "It did not work.");
}
