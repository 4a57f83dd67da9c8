import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { parseCrewlineTriageItem } from "../../../crewline/records/triage";
import { TriageProcessDialog } from "./triage-process-dialog";

it.each([
  ["decline", "Reason (optional)"],
  ["duplicate", "Duplicate of task id"],
] as const)("takes what is typed at once to %s an item", async (action, label) => {
  const item = parseCrewlineTriageItem({ id: "t1", title: "Station 22 is silent" });
  render(
    <TriageProcessDialog {...{ action, item }} agents={[]} email="" onProcess={async () => {}} onClose={() => {}} />,
  );
  await userEvent.keyboard("TASK 12");
  expect(screen.getByLabelText<HTMLInputElement>(label).value).toBe("TASK 12");
});
