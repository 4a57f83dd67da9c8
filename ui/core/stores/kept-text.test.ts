/*
 * Checks that half-written texts and forms outlive a crash, which is played by loading the modules
 * afresh while the stored data stays. Each test types on one page, opens another and looks at what
 * comes back. For forms that others change too, it also checks how both sides' changes are merged
 * and what the user is told.
 */
import { act, render, renderHook } from "@testing-library/react";
import { createElement } from "react";
import { expect, it, vi } from "vitest";

const NO_WORDS = { to: "", words: "" };

/** The page after a crash: only what was stored is there. */
async function openPage() {
  // Makes the imports below run their modules again, so nothing held in memory passes from one
  // page to the next. `ToastHost` is imported after it too, to belong to the same fresh set as the
  // hooks.
  vi.resetModules();
  const { dropKeptText, useKeptTexts, useKeptText, useKeptForm } = await import("./kept-text");
  const { ToastHost } = await import("../look");
  return {
    text: (purpose: string) => renderHook(() => useKeptText(purpose)).result,
    form: (purpose: string) => renderHook(() => useKeptTexts(purpose, NO_WORDS)).result,
    /** A form of something that others change, too. */
    shared: <Form extends object>(now: Form) => renderHook(() => useKeptForm("shared", () => now)).result,
    // Uses the same purpose as `shared`, and so ends what that form has kept.
    save: () => act(() => dropKeptText("shared")),
    told() {
      // Drawn just long enough to read the notices, then removed so that its text does not show up
      // in a later reading.
      const { container, unmount } = render(createElement(ToastHost));
      const text = container.ownerDocument.body.textContent;
      unmount();
      return text;
    },
  };
}

it("has a half written text again after a crash, as long as it is not ended", async () => {
  const { text } = await openPage();
  const [answer, letter] = [text("answer"), text("letter")];
  act(() => answer.current[1]("Two st"));
  act(() => letter.current[1]("Dear"));
  act(() => letter.current[1](""));
  const { text: again } = await openPage();
  expect([again("answer").current[0], again("letter").current[0]]).toEqual(["Two st", ""]);
});

it("has the texts of a form again, and ends them together", async () => {
  const { form } = await openPage();
  const letter = form("letter");
  const type = (name: "to" | "words", value: string) => letter.current.field(name).onChange({ target: { value } });
  // Both before the form is drawn again.
  act(() => {
    type("to", "Lea");
    // Were this built on the fields as last drawn, where `to` is still empty, "Lea" would be lost.
    type("words", "Dear");
  });
  const { form: again } = await openPage();
  expect(again("letter").current.fields).toEqual({ to: "Lea", words: "Dear" });
  act(() => letter.current.clear());
  expect(letter.current.fields).toEqual({ to: "", words: "" });
});

it("ends with what was sent, and keeps what its writer has added meanwhile", async () => {
  const { text, form } = await openPage();
  const [task, letter] = [text("task"), form("letter")];
  act(() => task.current[1]("Water"));
  act(() => letter.current.change({ words: "Dear" }));
  // Taken before the texts grow, as a sender holds them while the request runs. They end only
  // "Water" and "Dear", so the longer texts stay; the function from the latest drawing, called
  // further down, does clear.
  const endSent = [task.current[2], letter.current.clear];
  act(() => task.current[1]("Water the beans"));
  act(() => letter.current.change({ words: "Dear Lea" }));
  act(() => {
    for (const end of endSent) end();
  });
  expect([task.current[0], letter.current.fields.words]).toEqual(["Water the beans", "Dear Lea"]);
  act(() => task.current[2]());
  expect(task.current[0]).toBe("");
});

const field = (id: string, label = id) => ({ id, label, required: false });
/**
 * The state from which both sides set out in the cases below.
 */
const start = { name: "Bug", about: "", fields: [field("a"), field("b"), field("c")] };

// In the first case the user renames a, drops c and adds "mine", while the others require a, drop
// b and add "new" and d. Both removals hold, and a carries both changes: "A, required". In the
// second, both sides have renamed "Bug": the user's "Fault" wins over "Defect", and the notice
// says so.
it.each([
  [
    "together with what others have changed beside them",
    { name: "Bug", about: "Theirs", fields: [field("new"), { ...field("a"), required: true }, field("c"), field("d")] },
    { name: "Fault", about: "Theirs", fields: ["new", "A, required", "d", "mine"] },
    "Your unsaved changes are back.",
  ],
  [
    "saying so where they take the place of somebody else's",
    { ...start, name: "Defect" },
    { name: "Fault", about: "", fields: ["A", "b", "mine"] },
    "Your unsaved changes are back. Somebody else has changed the same: what you save takes its place.",
  ],
])("has the changes of a form again, %s", async (_, now, expected, words) => {
  const { shared } = await openPage();
  const form = shared(start);
  act(() => form.current[1]({ name: "Fault" }));
  act(() => form.current[1]({ fields: [field("a", "A"), field("b"), field("mine")] }));
  const { shared: again, told } = await openPage();
  const { fields, ...rest } = again(now).current[0];
  const shown = fields.map(({ label, required }) => (required ? `${label}, required` : label));
  expect({ ...rest, fields: shown }).toEqual(expected);
  expect(told()).toBe(words);
  // Saved by now.
  const { shared: saved, told: toldThen } = await openPage();
  // What is there now already equals the kept changes, so nothing is left to bring back and no
  // notice comes.
  saved({ ...start, name: "Fault", fields: [field("a", "A"), field("b"), field("mine")] });
  expect(toldThen()).toBe("");
});

it("begins anew with what was saved, which others may have changed since", async () => {
  const { shared, save } = await openPage();
  const form = shared(start);
  act(() => form.current[1]({ name: "Fault" }));
  // From here on "Fault" counts as saved, not as a pending change. Only `about` is restored later,
  // so the name "Theirs" stands and is no conflict.
  save();
  act(() => form.current[1]({ about: "Mine" }));
  const { shared: again, told } = await openPage();
  expect(again({ ...start, name: "Theirs" }).current[0]).toMatchObject({ name: "Theirs", about: "Mine" });
  expect(told()).toBe("Your unsaved changes are back.");
});
