/*
 * Drives the workflow editor in a real page against the engine of a shared stage, while a small
 * local HTTP server collects what the flow sends out. The first test builds a branching flow field
 * by field, then plays two nights of warnings over sockets and compares texts, tasks and runs. The
 * second creates a flow through the API and edits its graph with the mouse. It signs in through
 * the API alone and takes the page as the first test left it, so the order of the two matters.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, expect, test } from "vitest";
import { signIn as signInTo } from "../engine/test-client";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

/**
 * In milliseconds, 86,400,000, as `passTime` is given it.
 */
const day = 24 * 60 * 60_000;

/** Stands in for the service that sends text messages. */
const texts: string[] = [];
/**
 * The body is stored before the answer goes out, so a request that the engine sees answered is
 * already in `texts`.
 */
const gateway = createServer(async (request, response) => {
  let body = "";
  for await (const part of request) body += part;
  texts.push(body);
  response.end("sent");
});
// Port 0 lets the system choose a free port. `address()` knows it only once the server listens,
// and the stage below needs the finished address, hence the wait at the top level.
await new Promise<void>((listening) => gateway.listen(0, "127.0.0.1", listening));
afterAll(() => void gateway.close());
const gatewayUrl = `http://127.0.0.1:${(gateway.address() as AddressInfo).port}`;

const watch = ["jonas", "ines", "tomasz"].map((name) => `${name}@halmwetter.example`);
const stage = new Stage({
  agentSpeed: 100,
  letThrough: [gatewayUrl],
  extra: { channels: [{ name: "night-watch", members: watch }] },
});

/**
 * Finds a button by its accessible name and role, and the locator waits until it can be clicked. A
 * name with a double quote in it would break the selector.
 */
const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();

/** Adds a step as its user would, and fills its fields by their names. */
async function addStep(number: number, type: string, fields: Record<string, string>): Promise<void> {
  const { page } = stage;
  // All fields are looked up inside their own step, because names repeat: steps 2 and 4 both have
  // a "Channel".
  const step = `[aria-label="Step ${number}"]`;
  await press("Add Step");
  // The type comes first, since the fields filled after it are those of the chosen type.
  await page.locator(`${step} [aria-label="Type"]`).fill(type);
  for (const [name, value] of Object.entries(fields)) await page.locator(`${step} [aria-label="${name}"]`).fill(value);
}

test("a frost warning becomes a task and a text message after one person says yes, every night anew", async () => {
  const { page, engine } = stage;
  const jonas = engine.people.find(({ name }) => name.startsWith("Jonas"));
  await signIn(page, jonas?.email ?? "", jonas?.password ?? "");
  await press("Workflows");
  await press("New Flow");
  await page.locator('[placeholder="Flow name"]').fill("Wake the growers");
  await press("Create");
  await page.locator('[aria-label="Wake the growers"] button').click();

  // Channels are found by their names; what the field takes is the id.
  const channel = await page
    .waitForSelector('#flow-channels > [label="#night-watch"]')
    .then((option) => option?.evaluate((element) => element.getAttribute("value") ?? ""));
  const asked = { Prompt: "{{user_message}} Shall I text the growers?", Channel: channel ?? "" };
  await addStep(2, "ask_user", asked);
  // "yes, please" contains the word and takes the true branch to the task; "no" takes the false
  // one to the end.
  await addStep(3, "expression_branch", { Expression: "{{last_output}} contains yes" });
  await addStep(4, "create_task", { Channel: channel ?? "", Title: "{{user_message}}" });
  await addStep(5, "http_request", { Method: "POST", URL: gatewayUrl, Body: '{"text":"{{user_message}}"}' });
  await addStep(6, "end", {});
  for (const [label, target] of [
    ["true", "4. Create Task"],
    ["false", "6. End"],
  ]) {
    await press("Add branch");
    // A new branch is the last row, so that one is filled, whatever rows stand above it.
    const rows = await page.$$('[aria-label="Step 3"] .flow-wire');
    const [name, leadsTo] = (await rows.at(-1)?.$$("input, select")) ?? [];
    await name?.type(label ?? "");
    // The options count from zero while the labels count from one: "4. Create Task" is chosen by
    // the value "3", "6. End" by "5".
    await leadsTo?.select(`${Number.parseInt(target ?? "", 10) - 1}`);
  }

  await page.locator('[aria-label="Trigger"] [aria-label="Channel"]').fill(channel ?? "");
  await press("Add trigger");
  await seesText(page, "in #night-watch");
  await press("Activate");
  await eventually(async () =>
    expect(await page.$eval(".flow-settings select", (select) => (select as HTMLSelectElement).value)).toBe("active"),
  );

  await engine.passTime(day);
  const [tomasz, ines] = [await signInTo(engine, "Tomasz"), await signInTo(engine, "Ines")];
  const room = await tomasz.socket("night-watch");
  const reader = await ines.socket("night-watch");
  const warn = async (warning: string, answer: string) => {
    room.send({ type: "message", content: warning });
    // The reader also receives the warning itself, which lacks the question. That attempt fails,
    // and the next one takes the following message.
    const question = await eventually(async () => {
      const message = await reader.next("message");
      expect(message.content).toContain(`${warning} Shall I text the growers?`);
      return message;
    });
    // `parentId` ties the answer to the question, as a reply in its thread.
    reader.send({ type: "message", content: answer, parentId: question.id });
  };
  const tasks = async () => {
    const { body } = await ines.get("/api/channels/night-watch/tasks");
    // Tasks that have other titles are left out of the count.
    return body.tasks.map(({ title }: { title: string }) => title).filter((title: string) => title.startsWith("Frost"));
  };
  await warn("Frost at −2 °C in the lower rows.", "yes, please");
  await eventually(() => expect(texts).toEqual(['{"text":"Frost at −2 °C in the lower rows."}']));
  // This needs no waiting: the task is step 4 and the text step 5, so a text that has arrived
  // means the task was made.
  expect(await tasks()).toEqual(["Frost at −2 °C in the lower rows."]);

  await engine.passTime(day);
  await warn("Frost at 0 °C, maybe.", "no");
  await press("Runs, pause and resume");
  await eventually(async () => {
    expect(await page.$$eval('[data-testid="automation-run-list"] li', (runs) => runs.length)).toBe(2);
  });
  // Still the one text and the one task of the first night; the "no" has added a run but neither
  // of these.
  expect(texts).toHaveLength(1);
  expect(await tasks()).toHaveLength(1);
});

test("a graph is arranged and joined with the mouse, and keeps that", async () => {
  const { page, engine } = stage;
  const boss = await signInTo(engine, "Jonas");
  const node = (id: string, x: number) => ({ id, type: "end", position: { x, y: 20 }, data: { label: id } });
  const { flow } = (await boss.post("/api/admin/agents/almanac/flows", { name: "Drawn" })).body;
  const nodes = [node("left", 20), node("right", 300)];
  await boss.put(`/api/admin/flows/${flow.id}`, { name: "Drawn", nodes, edges: [], execution_mode: "dag" });
  await page.evaluate((id) => {
    location.hash = `#/console/workflows/${id}`;
  }, flow.id);

  const middleOf = async (selector: string) => {
    const box = await (await page.waitForSelector(selector))?.boundingBox();
    if (!box) throw new Error(`${selector} is not on the screen`);
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  };
  const drag = async (from: { x: number; y: number }, to: { x: number; y: number }) => {
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    // Moves in five steps, so that the page sees the pointer travel between press and release.
    await page.mouse.move(to.x, to.y, { steps: 5 });
    await page.mouse.up();
  };
  const right = await middleOf('[data-id="right"]');
  await drag(right, { x: right.x + 40, y: right.y + 60 });
  // Both places are measured anew, because the first drag has moved the right node.
  await drag(await middleOf('[data-id="left"] .react-flow__handle'), await middleOf('[data-id="right"]'));
  await seesText(page, "Edges (1)");
  await press("Save");
  await seesText(page, "Saved");
  // Read back from the engine, not the page. The right node went from (300, 20) by (40, 60) to
  // (340, 80), and the left one stayed.
  const saved = (await boss.get(`/api/admin/flows/${flow.id}`)).body.flow;
  expect(saved.nodes.map(({ position }: { position: object }) => position)).toEqual([
    { x: 20, y: 20 },
    { x: 340, y: 80 },
  ]);
  expect(saved.edges).toEqual([{ id: "left-right", source: "left", target: "right" }]);
});
