/*
 * Renders the task dialog anew several times over a fake host, to see which words outlive an
 * unmount and under which name they are kept.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";

installFakeHost({});
/**
 * Imported only after the fake host stands, since static imports would be evaluated before
 * installFakeHost runs.
 */
const { CrewlineTaskModal } = await import("./crewline-task-modal");

const title = (defaults = {}) => {
  cleanup();
  render(<CrewlineTaskModal mode="create" agents={[]} onClose={vi.fn()} onSubmit={vi.fn()} {...defaults} />);
  return screen.getByRole<HTMLInputElement>("textbox", { name: "Title" });
};

it("has a new task's words again after a crash, not in one that is made of a message, and not once it was closed", () => {
  fireEvent.change(title(), { target: { value: "Load the table" } });
  // The given title makes a kept name of its own, so neither draft shows up in the other.
  expect([title({ defaultTitle: "Wait for Ines" }).value, title().value]).toEqual(["Wait for Ines", "Load the table"]);
  fireEvent.click(screen.getByRole("button", { name: "Cancel" }));
  expect(title().value).toBe("");
});

it("has what was changed in a task again after a crash, beside what others have changed in it since", () => {
  const edit = (name: string, priority: string) =>
    title({ mode: "edit", task: { id: name, title: name, status: "todo", priority } });
  // Only the title was changed here, so the later render takes its priority, now high, from the
  // task.
  fireEvent.change(edit("Mast", "low"), { target: { value: "Mainmast" } });
  expect([edit("Sail", "low").value, edit("Mast", "high").value]).toEqual(["Sail", "Mainmast"]);
  expect(screen.getByRole<HTMLSelectElement>("combobox", { name: "Priority" }).value).toBe("high");
});
