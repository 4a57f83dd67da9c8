/*
 * Shows stored artifacts in a real window and checks that difficult ones neither block it nor use
 * up its memory. The PDF files are written by hand as variations of `DOCUMENT`, each with one
 * difficulty. Before the tests they are put straight into the engine's store, under the owner who
 * then signs in; `open` shows one by sending the window an event with its id. The tests share that
 * window, so each `open` has to replace whatever an earlier one left there.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { builtInMind } from "../engine/agents/built-in-mind";
import { Engine } from "../engine/engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";
import { pressDrawn } from "./drawn";
import { eventually } from "./stage";

/** Would keep the painting of all windows busy for half a minute where there is no graphics card. */
const BLURRED = '<p style="position: absolute; inset: 0; backdrop-filter: blur(30px)">Fog</p>'.repeat(300);

/** Two pages, each filled with black. */
const DOCUMENT = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 100]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /Contents 5 0 R>> endobj
4 0 obj <</Type /Page /Parent 2 0 R /Contents 5 0 R>> endobj
5 0 obj <</Length 18>> stream
0 0 200 100 re f

endstream endobj
trailer <</Root 1 0 R>>
`;

/** Two pages that say they are a million. */
const ENDLESS = DOCUMENT.replace("3 0 R 4 0 R] /Count 2", "7 0 R 3 0 R] /Count 1000000").replace(
  "5 0 obj",
  "7 0 obj <</Type /Pages /Parent 2 0 R /Kids [4 0 R] /Count 999999>> endobj\n5 0 obj",
);

/** A pattern whose tiles lie so close that they are never all painted. */
const CROWDED = DOCUMENT.replace("/Contents 5 0 R>>", "/Contents 5 0 R /Resources <</Pattern <</P 7 0 R>>>>>>")
  .replace("<</Length 18>> stream", "<</Length 37>> stream\n/Pattern cs /P scn")
  .replace(
    "trailer",
    `7 0 obj <</Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 1 1] /XStep 0.00001 /YStep 0.00001
  /Resources <<>> /Length 12>> stream
0 0 1 1 re f
endstream endobj
trailer`,
  );

/** A byte, and half a gigabyte once it is painted. */
const picture = (id: number) => `${id} 0 obj <</Type /XObject /Subtype /Image /Width 12000 /Height 12000
  /BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter /ASCIIHexDecode /Length 3>> stream
00>
endstream endobj
`;
/**
 * Both pages draw both pictures. `/Length` has to follow the content: `/A Do /B Do` and a line
 * break are 12 bytes. One picture takes 12000 × 12000 × 4 bytes, or 576 million, when painted in
 * RGBA.
 */
const PICTURES = DOCUMENT.replaceAll("/Contents 5 0 R", "/Contents 5 0 R /Resources <</XObject <</A 7 0 R /B 8 0 R>>>>")
  .replace("<</Length 18>> stream\n0 0 200 100 re f\n", "<</Length 12>> stream\n/A Do /B Do\n")
  .replace("trailer", `${picture(7)}${picture(8)}trailer`);

/**
 * The Standard security handler expects `/O` and `/U` to be 32 bytes each here. These match no
 * password, the empty one included, so a reader can't open the document without asking.
 */
const LOCKED = DOCUMENT.replace(
  "/Root 1 0 R",
  `/Root 1 0 R /ID [<00> <00>] /Encrypt <</Filter /Standard /V 1 /R 2 /P -4 /O (${"o".repeat(32)}) /U (${"u".repeat(32)})>>`,
);

/** One line, too long to be laid out at once. */
const SETTINGS = JSON.stringify(Array.from({ length: 80 }, (_, id) => ({ id, name: `pump of bed ${id}` })));

let engine: RunningEngine;
let engineFolder: string;
let client: Client;

beforeAll(async () => {
  engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  const options = { dataDir: engineFolder, port: 0, quiet: true };
  // A first run fills the folder and tells who can sign in. It is closed again because the store
  // is opened directly next, and the folder should have one user at a time.
  const sample = await startEngine(options);
  await sample.close();
  const [owner] = sample.people;
  if (!owner) throw new Error("nobody can sign in");
  const store = new Engine(engineFolder, builtInMind, 1);
  const ownerId = store.people.byEmail(owner.email)?.id ?? null;
  const file = { kind: "pdf", agentId: null, traceId: null, ownerId } as const;
  store.artifacts.add({ ...file, id: "art_two_pages", title: "Readings", content: Buffer.from(DOCUMENT) });
  store.artifacts.add({ ...file, id: "art_endless", title: "Endless", content: Buffer.from(ENDLESS) });
  store.artifacts.add({ ...file, id: "art_crowded", title: "Crowded", content: Buffer.from(CROWDED) });
  store.artifacts.add({ ...file, id: "art_pictures", title: "Pictures", content: Buffer.from(PICTURES) });
  store.artifacts.add({ ...file, id: "art_locked", title: "Locked", content: Buffer.from(LOCKED) });
  store.artifacts.add({ ...file, id: "art_damaged", title: "Damaged", content: Buffer.from("%PDF-1.4 and no more") });
  // `kind` stands after the spread, so that "json" replaces the "pdf" from `file`.
  store.artifacts.add({ ...file, kind: "json", id: "art_json", title: "Settings", content: Buffer.from(SETTINGS) });
  await store.close();
  engine = await startEngine(options);
  client = await startClient({ engineUrl: engine.url });
  await signIn(client.page, owner.email, owner.password);
  await seesText(client.page, owner.name);
});

afterAll(async () => {
  await client?.stop();
  if (client) forget(client);
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

const open = (id: string) =>
  client.page.evaluate(
    (artifact) => void window.dispatchEvent(new CustomEvent("qor:artifact-record-open", { detail: { id: artifact } })),
    id,
  );

/** Both pages. Runs in the window. */
function areBlack(): boolean {
  // The alpha value matters: an untouched canvas reads 0,0,0,0 and mustn't pass for one painted
  // black.
  const isBlack = (paper: HTMLCanvasElement) =>
    paper
      .getContext("2d")
      ?.getImageData(paper.width / 2, paper.height / 2, 1, 1)
      .data.join() === "0,0,0,255";
  const pages = [...document.querySelectorAll<HTMLCanvasElement>("[role=dialog] canvas")];
  // The count is checked too, since `every` is true for an empty list, before any page is there.
  return pages.length === 2 && pages.every(isBlack);
}

test("a document's pages are drawn; one that cannot be drawn says so and can still be saved", async () => {
  const { page } = client;
  await open("art_two_pages");
  await page.waitForFunction(areBlack);

  // Whoever zooms in to read small print finds it sharp.
  const isSharp = (zoom: number) => {
    // Compares canvas pixels with CSS pixels: at a zoom of 1.44, a page 500 wide on screen needs a
    // canvas of about 720.
    const paper = document.querySelector<HTMLCanvasElement>("[role=dialog] canvas");
    return paper !== null && Math.abs(paper.width / paper.clientWidth - zoom) < 0.05;
  };
  await page.waitForFunction(isSharp, {}, 1);
  // Zero leaves the size and the pixel ratio as the window has them, so that only `scale` changes.
  const zoom = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false };
  const session = await page.createCDPSession();
  await session.send("Emulation.setDeviceMetricsOverride", { ...zoom, scale: 1.44 });
  await page.waitForFunction(isSharp, {}, 1.44);
  await session.detach();

  await open("art_locked");
  await seesText(page, "This document has a password. Download it to open it.");
  await open("art_damaged");
  await seesText(page, "Invalid PDF structure.");
  // Awaited after the click but begun before it, or a quick answer would be missed.
  const saved = page.waitForResponse((answer) => answer.url().endsWith("/art_damaged/content"));
  await page.click('[aria-label="Download"]');
  expect((await saved).status()).toBe(200);
  await pressDrawn(page, "button", "Cancel");
  await page.waitForSelector("[role=alert]");
});

test("a preview keeps some blurred layers, but not so many that no window is painted meanwhile", async () => {
  const { page } = client;
  await page.evaluate((doc) => {
    const preview = Object.assign(document.createElement("iframe"), { src: "./sandbox-frame.html" });
    // A sandbox without `allow-same-origin` gives the frame an opaque origin, which no address
    // given as the target would match, hence "*".
    preview.onload = () => preview.contentWindow?.postMessage({ type: "qor-sandbox-doc", doc }, "*");
    preview.setAttribute("sandbox", "allow-scripts");
    document.body.append(preview);
  }, BLURRED);
  const blurred = async () => {
    for (const frame of page.frames()) {
      const all = await frame.$$eval("p", (layers) => layers.map((layer) => getComputedStyle(layer).backdropFilter));
      // The preview is known by its 300 paragraphs. Until they are there this throws, and
      // `eventually` asks again.
      if (all.length === 300) return all.filter((filter) => filter !== "none").length;
    }
    throw new Error("no preview");
  };
  const kept = await eventually(blurred);
  expect(kept).toBeGreaterThan(0);
  expect(kept).toBeLessThan(50);
  // The window is shared, so the layers that were kept would go on costing the later tests
  // painting time.
  await page.$eval("body > iframe", (preview) => preview.remove());
});

test("what is copied from a long line is the line as it was written", async () => {
  const { page } = client;
  await open("art_json");
  // The last of the 80 entries, whose ids run from 0 to 79: once it shows, the end of the line is
  // there.
  await seesText(page, "pump of bed 79");
  const copied = await page.$eval("[role=dialog] .as-written", (text) => {
    getSelection()?.selectAllChildren(text);
    return getSelection()?.toString();
  });
  expect(copied).toBe(SETTINGS);
});

test("of a million pages only those exist that can be seen, also further down", async () => {
  const { page } = client;
  await open("art_endless");
  await page.waitForSelector('[aria-label="Page 1 of 1000000"]');
  // The page tree holds two real pages, so a third exists only in its count.
  await seesText(page, "Page 3 cannot be shown.");
  // Far enough for page 1 to leave the DOM. Fewer than 20 `.pdf-page` elements may exist then,
  // whatever the count claims.
  await page.$eval(".pdf-pages", (pages) => pages.parentElement?.scrollTo(0, 100_000));
  await page.waitForFunction(() => !document.querySelector('[aria-label="Page 1 of 1000000"]'));
  const drawn = await page.$$eval(".pdf-page", (pages) => pages.length);
  expect(drawn).toBeGreaterThan(0);
  expect(drawn).toBeLessThan(20);
});

test("a page of some bytes that would take all memory once it is painted isn't", async () => {
  await open("art_pictures");
  await seesText(client.page, "Page 1 cannot be shown.");
});

test("a page that is never done leaves the window free, and the next document is drawn", async () => {
  const { page } = client;
  await open("art_crowded");
  await page.waitForSelector('[aria-label="Page 1 of 2"]');
  // Long enough for the painting to have begun.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  await open("art_two_pages");
  await seesText(page, "Readings");
  // If the crowded pattern still held up the drawing, these pages would not turn black.
  await page.waitForFunction(areBlack);
});
