/*
 * Plays a conversation of two messages with Ossen, with and without plan mode, and compares the
 * kinds of its data-ossen events in order. The first message must yield nothing but a request to
 * approve the plan; the second confirms it in the same conversation and sets the steps going.
 */
import { expect, test } from "vitest";
import { type EventAnswer, openSample, signIn, userMessage, wordsOf } from "../test-client";

const reports = ({ events }: EventAnswer) =>
  events.filter(({ type }) => type === "data-ossen").map(({ data }) => Object(data));

test.each([
  [false, ["approval_response", ...Array(4).fill("step_completed"), "workspace_diff"]],
  [true, ["approval_response", ...Array(2).fill("step_completed"), ...Array(2).fill("step_error")]],
])("Ossen works once its plan is approved; read-only: %s", async (planMode, expected) => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const ask = (id: string, text: string) =>
    jonas.chat("ossen-orchestrator", { conversationId: "conv_letter", planMode, messages: [userMessage(id, text)] });

  const planned = await ask("q1", "Write to the growers whose stations read too warm");
  expect(reports(planned).map(({ kind }) => kind)).toEqual(["plan_review_request"]);
  // The approval travels as an ordinary message whose text quotes the question and its answer.
  const done = await ask("q2", '[ask_user response] For "Shall I go ahead?": confirmed');
  expect(reports(done).map(({ kind }) => kind)).toEqual(expected);
  // What was made stays within reach of who reads the words later.
  const links = [...wordsOf(done).matchAll(/\]\(artifact:([\w-]+)\)/g)].map(([, id]) => id);
  const files = await Promise.all(links.map((id) => jonas.get(`/api/artifacts/${id}/content`)));
  // In plan mode no artifact links are expected, so the list of statuses is empty; otherwise both
  // linked files must open.
  expect(files.map(({ status }) => status)).toEqual(planMode ? [] : [200, 200]);
});
