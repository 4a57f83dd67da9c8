import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { createApi } from "./api";
import { Effort } from "./limits/effort";
import { PersonAllowances } from "./limits/person-allowances";
import { createApp } from "./server";

test("what somebody changes while a long list is written down for them is changed in the order in which it came", async () => {
  const app = createApp();
  const api = createApi(app, {
    tokens: { read: () => ({ kind: "user", exp: Number.POSITIVE_INFINITY }) },
    people: { signedIn: () => ({ id: "bo" }) },
    effort: new Effort(),
    changes: new PersonAllowances(1000, 1),
    uploads: new PersonAllowances(1000, 1),
  } as never);
  const changed: string[] = [];
  api.user("GET /list", () => Array.from({ length: 300_000 }, (_, at) => ({ at, text: "frost" })));
  api.user("POST /changes/:name", ({ params }) => ({ count: changed.push(params.name) }));
  let isWritten = false;
  const list = app.inject("/list").then(() => {
    isWritten = true;
  });
  const sent: string[] = [];
  const answers: Promise<unknown>[] = [];
  while (!isWritten && sent.length < 500) {
    const name = String(sent.length);
    sent.push(name);
    answers.push(app.inject({ method: "POST", url: `/changes/${name}` }));
    await nextTurn();
  }
  await Promise.all([list, ...answers]);
  expect(sent.length).toBeGreaterThan(2);
  expect(changed).toEqual(sent);
});
