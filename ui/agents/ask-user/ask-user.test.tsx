/*
 * Renders the question card and the helpers around it, and checks what the user sees against what
 * is reported back. Most tests go through one helper, which mounts the card with a default
 * question and gathers the answers in a list. Typed text outlives an unmounted card, so tests that
 * depend on it, or could be disturbed by it, use request ids of their own. The last table needs no
 * card: it checks both written forms of an answer.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, describe, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import {
  type AskUserAnswer,
  AskUserCard,
  type AskUserCardProps,
  type AskUserPayload,
  askUserReplyText,
  toAskUserResponse,
} from ".";

// Clears the host object after each test, so that one test's host does not answer in the next.
// Reflect.deleteProperty returns quietly when there is nothing to delete, which is the case for
// tests that install no host.
afterEach(() => Reflect.deleteProperty(window, "qor"));

const OPTIONS = [
  { value: "y", label: "Yes" },
  { value: "n", label: "No" },
];

/**
 * Mounts one card and returns the means to watch it. The payload is spread over a default choice
 * and the props come last, so a test names only what differs, even the request id. The answers
 * list is filled by the card's callback and can be read again after each step.
 */
function ask(payload: Partial<AskUserPayload>, props: Partial<AskUserCardProps> = {}) {
  const answers: AskUserAnswer[] = [];
  const { container, unmount } = render(
    <AskUserCard
      requestId="ask_1"
      agentSlug="almanac"
      payload={{ title: "Proceed?", type: "choice", ...payload }}
      onRespond={(_, answer) => answers.push(answer)}
      {...props}
    />,
  );
  // A function, because the element has to be looked up after the press that settles the question.
  // It gives undefined while there is none.
  const outcome = () => container.querySelector("[data-ask-state]")?.textContent;
  return { answers, outcome, container, unmount };
}
/**
 * A string name has to match in full, so "Skip" does not press "Skip all". The query throws when
 * no button or more than one fits.
 */
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));

it.each([
  ["a choice", { options: OPTIONS }, "Yes", "y", "✓ You answered: Yes"],
  ["a refusal", { type: "confirm" as const }, "Cancel", "declined", "✓ You answered: Cancelled"],
  ["a skip", { options: OPTIONS, skippable: true }, "Skip", { kind: "skip" }, "↷ Skipped"],
])("takes %s once", (_, payload, button, answer, text) => {
  const { answers, outcome } = ask(payload);
  press(button);
  // Comparing the whole list proves the value and also that it was reported just once.
  expect(answers).toEqual([answer]);
  expect(outcome()).toBe(text);
  // With the button gone, a second press cannot send another answer.
  expect(screen.queryByRole("button", { name: button })).toBeNull();
});

it("draws of very many choices only what is looked at, and takes each of them", () => {
  const options = Array.from({ length: 200 }, (_, index) => ({ value: `v${index}`, label: `Station ${index}` }));
  const { answers } = ask({ options });
  // The bound is looser than CHOICES_AT_ONCE, which is 30, but far below the 200 options given.
  expect(screen.getAllByRole("button", { name: /^Station/ }).length).toBeLessThan(50);
  // The number in the text can change with each press, so the element is looked up anew every
  // round. The loop ends only when no such text is left.
  for (let more = screen.queryByText(/^\+\d+ more$/); more; more = screen.queryByText(/^\+\d+ more$/))
    fireEvent.click(more);
  press("Station 199");
  expect(answers).toEqual(["v199"]);
});

it("takes a typed answer, though not while a character is being composed", async () => {
  const { answers } = ask({ type: "text_input" });
  const field = screen.getByRole("textbox");
  // Blanks alone are no answer: this Enter must report nothing, which the empty list further down
  // confirms.
  await userEvent.type(field, "   {Enter}");
  expect(screen.getByRole("button", { name: "Send" })).toHaveProperty("disabled", true);
  await userEvent.type(field, "hello ");
  // An Enter that confirms a composed character also arrives as a keydown. It is fired by hand
  // here to carry the isComposing flag.
  fireEvent.keyDown(field, { key: "Enter", isComposing: true });
  expect(answers).toEqual([]);
  await userEvent.type(field, "{Enter}");
  // The blank typed after "hello" is trimmed from the answer.
  expect(answers).toEqual(["hello"]);
});

it("keeps a typed answer for whoever looks something up first, until the question is answered", async () => {
  const question = { type: "text_input" as const };
  // Each mount uses the same request id, which is how a later card finds the text of an earlier
  // one.
  const askAgain = (props?: Partial<AskUserCardProps>) => ask(question, { requestId: "ask_2", ...props });
  const value = () => screen.getByRole<HTMLInputElement>("textbox").value;
  const { unmount } = askAgain();
  await userEvent.type(screen.getByRole("textbox"), "the blue");
  unmount();
  const { answers, unmount: close } = askAgain();
  // Only " one" is typed here. The answer is whole because the new box already held "the blue".
  await userEvent.type(screen.getByRole("textbox"), " one{Enter}");
  expect(answers).toEqual(["the blue one"]);
  close();
  // It never got there.
  const { unmount: closeAgain } = askAgain();
  // Reporting an answer does not discard the text: until the card is told that the question is
  // resolved, the answer may have been lost on its way.
  expect(value()).toBe("the blue one");
  closeAgain();
  // One mount as resolved is enough to drop the text, so the next open card starts empty.
  askAgain({ resolved: true }).unmount();
  askAgain();
  expect(value()).toBe("");
});

// Each row gives the question, the answer that came from elsewhere and the text expected back. The
// optional last cell is a button pressed just before. After "Send" the text still returns, since
// another answer won; after "No" it does not, since the user settled on an option instead.
it.each([
  ["a choice", { options: OPTIONS, allow_custom: true }, { resolvedValue: "y" }, ["the blue one"]],
  [
    "a form",
    { questions: [{ key: "a", title: "A", type: "text_input" }] },
    { resolvedAnswers: { a: "y" } },
    ["the blue one"],
  ],
  [
    "a choice, which was their own answer",
    { options: OPTIONS, allow_custom: true },
    { resolvedValue: "the blue one" },
    [],
  ],
  [
    "a choice a moment before",
    { options: OPTIONS, allow_custom: true },
    { resolvedValue: "y" },
    ["the blue one"],
    "Send",
  ],
  ["a choice, and an option was pressed", { options: OPTIONS, allow_custom: true }, { resolvedValue: "y" }, [], "No"],
] as const)(
  "hands back what was typed when somebody else answers %s",
  async (what, payload, answer, expected, pressed?: string | RegExp) => {
    const onOvertaken = vi.fn();
    // Builds the same tree for both renders, so React keeps the card and its typed text while only
    // the resolved props change. The row's name serves as request id and keeps the rows' texts
    // apart.
    const card = (resolved: Partial<AskUserCardProps>) => (
      <main>
        <AskUserCard
          requestId={what}
          agentSlug="almanac"
          payload={{ title: "Which?", type: "choice", ...payload } as AskUserPayload}
          onRespond={() => {}}
          onOvertaken={onOvertaken}
          {...resolved}
        />
        <div className="composer">
          <textarea aria-label="Message" />
        </div>
      </main>
    );
    const { rerender } = render(card({}));
    await userEvent.type(screen.getByPlaceholderText(/^Type/), "the blue one");
    if (pressed) await userEvent.click(screen.getByRole("button", { name: pressed }));
    rerender(card({ resolved: true, ...answer }));
    // Flattening joins the arguments of all calls, so one entry stands for one handover and an
    // empty list for none.
    expect(onOvertaken.mock.calls.flat()).toEqual(expected);
    // The focus may move after the render has finished, hence the wait.
    await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText("Message")));
  },
);

describe("a form", () => {
  const questions = [
    { key: "where", title: "Where?", type: "choice" as const, options: OPTIONS },
    { key: "why", title: "Why?", type: "text_input" as const },
  ];

  it("is complete when each question is answered or skipped", () => {
    const { answers, outcome, container } = ask({ questions, skippable: true });
    press("Yes");
    expect(screen.getByRole("button", { name: "Submit" })).toHaveProperty("disabled", true);
    // The question's own skip button is found by its pressed state, inside the element that
    // carries the question's key.
    const skip = container.querySelector("[data-question='why'] [aria-pressed]");
    if (skip) fireEvent.click(skip);
    press("Submit");
    // A skipped question stays in the answers as null, so the agent can tell it from one that was
    // never asked.
    expect(answers).toEqual([{ kind: "answers", answers: { where: "y", why: null } }]);
    expect(outcome()).toBe("Where?: YesWhy?: Skipped");
  });

  it("hands on what was answered when the rest is skipped", () => {
    const { answers, outcome } = ask({ questions, skippable: true }, { requestId: "ask_3" });
    fireEvent.change(screen.getByLabelText("Why?"), { target: { value: "frost" } });
    press("Skip all");
    // Skipping the rest still delivers "frost". The flag marks that the null was not a choice made
    // question by question.
    expect(answers).toEqual([{ kind: "answers", answers: { where: null, why: "frost" }, skipAll: true }]);
    expect(outcome()).toBe("Where?: SkippedWhy?: frost");
  });
});

// The last row names neither a person nor a value, so the card falls back to "You" and "Answered".
it.each([
  [{ resolvedBy: "Tomasz", resolvedValue: "y" }, "✓ Tomasz answered: Yes"],
  [{ resolvedBy: "Tomasz", resolvedSkipped: true }, "↷ Skipped by Tomasz"],
  [{}, "✓ You answered: Answered"],
])("shows %j from elsewhere", (resolved, text) => {
  expect(ask({ options: OPTIONS }, { resolved: true, ...resolved }).outcome()).toBe(text);
  expect(screen.queryByRole("button", { name: "Yes" })).toBeNull();
});

it("shows a question that is not in its form, and nothing that could run", () => {
  // Options that are no list and a question that is null pass the declared types only through the
  // cast. The card has to cope with both.
  const payload: unknown = JSON.parse(
    '{"type":"choice","title":"**Bold** <img src=x> [a](javascript:x)","options":"none","questions":[null]}',
  );
  const { container } = ask(payload as AskUserPayload);
  expect(container.querySelector(".ask-text strong")?.textContent).toBe("Bold");
  expect(container.querySelectorAll("img, a")).toHaveLength(0);
});

it("mutes an agent's urgent alerts, and takes it back when the host refuses", async () => {
  const setAgentDemoted = vi.fn(async () => ({ ok: false }));
  installFakeHost({ getDemotedAgents: async () => ["almanac"], setAgentDemoted });
  ask({ options: OPTIONS });
  // The button has this label only once the host's list has arrived, so the test waits for it.
  fireEvent.click(await screen.findByRole("button", { name: "Re-enable urgent alerts" }));
  expect(setAgentDemoted).toHaveBeenCalledWith("almanac", false);
  // The switch flips at once and flips back after the refusal, which brings the old label back.
  expect(await screen.findByRole("button", { name: "Re-enable urgent alerts" })).toBeTruthy();
});

// In the last row " x\0 " is trimmed and then loses its control character, leaving "x", while the
// blank answer becomes null. Frame and message must agree on both.
it.each([
  ["ok", { value: "ok" }, '[ask_user response] For "Proceed?": ok'],
  [{ kind: "skip" } as const, { skip: true }, '[ask_user reply] {"request_id":"ask_1","title":"Proceed?","skip":true}'],
  [
    { kind: "answers", answers: { a: " x\0 ", b: " " } } as const,
    { answers: { a: "x", b: null } },
    '[ask_user reply] {"request_id":"ask_1","title":"Proceed?","answers":{"a":"x","b":null}}',
  ],
])("sends %j as a frame and as a message", (answer, fields, text) => {
  expect(toAskUserResponse("ask_1", answer)).toEqual({ type: "ask_user_response", requestId: "ask_1", ...fields });
  expect(askUserReplyText("Proceed?", "ask_1", answer)).toBe(text);
});
