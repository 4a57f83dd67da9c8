// How long the editor of a large workflow takes to stand there, and how smoothly its drawing pans, zooms and lets a box
// be dragged, beside the frames of the same page at rest.
//   node bench/workflows.mjs [NODES]
import { onStage, quantile, wait, whole } from "./stage.mjs";

const count = Number(process.argv[2] ?? 500);
const me = { email: "me@bench.example", password: "many steps here", name: "Me", role: "admin" };
const nodes = Array.from({ length: count }, (_, at) => ({
  ...{ id: `n${at}`, type: at ? "message" : "start", position: { x: 0, y: 0 } },
  data: { label: `Station ${at}`, prompt: "Read it again." },
}));
const edges = nodes.slice(1).map(({ id }, at) => {
  const source = `n${Math.max(0, at - (at % 12))}`;
  return { id: `${source}-${id}`, source, target: id };
});

/** Runs in the page: milliseconds from the address to the frame with all boxes. */
async function openFlow(id, boxes) {
  const start = performance.now();
  location.hash = `#/console/workflows/${id}`;
  while (document.querySelectorAll(".flow-box").length < boxes) {
    await new Promise((resolve) => setTimeout(resolve, 5));
    if (performance.now() - start > 60_000) throw new Error("the workflow did not open");
  }
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - start;
}

/** Frames a second while something is done to the page. */
async function rateDuring(page, act) {
  await page.evaluate(() => {
    globalThis.gaps = [];
    let last = performance.now();
    const next = (now) => {
      globalThis.gaps?.push(now - last);
      last = now;
      if (globalThis.gaps) requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
  });
  await act();
  const gaps = await page.evaluate(() => {
    const { gaps } = globalThis;
    globalThis.gaps = null;
    return gaps;
  });
  const ms = gaps.reduce((sum, gap) => sum + gap, 0);
  return `${whole((gaps.length / ms) * 1000)} frames a second, the slowest of twenty after ${whole(quantile(gaps, 0.95))} ms`;
}

await onStage({ extra: { people: [me] } }, async ({ engine, ask, openClient }) => {
  const { token } = await ask("/api/auth/login", null, me);
  const { flow } = await ask("/api/admin/agents/almanac/flows", token, { name: "Every station" });
  await fetch(`${engine.url}/api/admin/flows/${flow.id}`, {
    method: "PUT",
    headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
    body: JSON.stringify({ name: flow.name, nodes, edges, entry_node_id: "n0", execution_mode: "dag" }),
  });

  const { page } = await openClient(me);
  await page.waitForSelector(".rail");
  const times = [];
  for (let round = 0; round <= 5; round++) {
    const time = await page.evaluate(openFlow, flow.id, count);
    // The first time prepares what the next ones use.
    if (round) times.push(time);
    await page.evaluate(() => {
      location.hash = "#/console/workflows";
    });
    await page.waitForSelector(".workflows");
  }
  console.log(`${whole(count)} nodes: the editor stands after ${whole(quantile(times, 0.5))} ms`);

  await page.evaluate(openFlow, flow.id, count);
  const { x, y } = await (await page.waitForSelector(".flow-canvas")).boundingBox();
  await page.mouse.move(x + 300, y + 200);
  console.log(`At rest: ${await rateDuring(page, () => wait(2000))}`);
  const turn = async (times, by) => {
    for (let turned = 0; turned < times; turned++) await page.mouse.wheel(by(turned));
  };
  console.log(`Panned: ${await rateDuring(page, () => turn(120, () => ({ deltaX: 30 })))}`);
  await page.keyboard.down("Control");
  console.log(`Zoomed: ${await rateDuring(page, () => turn(60, (turned) => ({ deltaY: turned < 30 ? 40 : -40 })))}`);
  await page.keyboard.up("Control");
});
