/*
 * Checks that answers survive when the runner is taken down and rendered again, with both a text
 * and a checkbox.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { parseCrewlineForm } from "../../../crewline";
import { FormRunner } from "./form-runner";

/**
 * The id doubles as the label, so the test can find an input by the id of its question.
 */
const question = (id: string, type: string) => ({ id, type, label: id, required: false });

it("has a half filled form again after a look elsewhere or a crash", async () => {
  const form = parseCrewlineForm({
    id: "f1",
    name: "Fault",
    fields: [question("what", "text"), question("urgent", "checkbox")],
  });
  const open = () => render(<FormRunner form={form} onClose={() => undefined} onSubmitted={() => undefined} />);
  open();
  // It opens on its first question.
  await userEvent.keyboard("No heat");
  await userEvent.click(screen.getByLabelText("urgent"));
  // Unmounting drops the component's state, so what the second render shows must have been kept
  // outside it.
  cleanup();
  open();
  expect(screen.getByLabelText("what")).toHaveProperty("value", "No heat");
  expect(screen.getByLabelText("urgent")).toHaveProperty("checked", true);
});
