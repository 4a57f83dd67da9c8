import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import puppeteer, { type Browser, type Page } from "puppeteer-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { findBrowser } from "../../shell/find-browser";
import {
  isAllowedSubframeNavigation,
  isTrustedRendererUrl,
  sandboxFrameUrl,
  shouldGrantRendererPermission,
} from "./mcp-app-security";

const devServerUrl = "http://localhost:5173";
const productionEntryUrl = "file:///opt/app/pages/index.html";
const relay = "file:///opt/app/pages/sandbox-frame.html";

it.each([
  [productionEntryUrl, true],
  [`${productionEntryUrl}#popover`, true],
  ["file:///opt/app/pages/./index.html", true],
  [`${productionEntryUrl}?x`, false],
  ["file:///opt/app/pages/other.html", false],
  ["file://share/opt/app/pages/index.html", false],
  ["http://localhost:5173/any/path?x", true],
  ["http://localhost:5173@evil.example/", false],
  ["http://localhost:5173.evil.example/", false],
  ["http://localhost:51730/", false],
  ["https://localhost:5173/", false],
  ["blob:http://localhost:5173/4711", false],
  ["https://evil.example/", false],
  ["data:text/html,x", false],
  ["no address", false],
  [undefined, false],
])("%s is the application's own page: %s", (url, own) => {
  expect(isTrustedRendererUrl(url, devServerUrl, productionEntryUrl)).toBe(own);
  expect(isTrustedRendererUrl(url)).toBe(false);
});

it("the relay page lies at the server's root, else beside the entry page", () => {
  expect(sandboxFrameUrl(`${devServerUrl}/deep/page`, productionEntryUrl)).toBe(`${devServerUrl}/sandbox-frame.html`);
  expect(sandboxFrameUrl(undefined, productionEntryUrl)).toBe(relay);
  expect(sandboxFrameUrl("no address", productionEntryUrl)).toBeNull();
  expect(sandboxFrameUrl()).toBeNull();
});

it("a frame may go to that very address and to nothing else", () => {
  const packaged = { productionEntryUrl };
  const development = { devServerUrl, productionEntryUrl };
  for (const context of [undefined, packaged, development]) {
    for (const url of ["about:srcdoc", "about:blank"]) expect(isAllowedSubframeNavigation(url, context)).toBe(true);
    for (const url of [`${relay}?x`, `${relay}#x`, productionEntryUrl, "file:///opt/sandbox-frame.html", "data:,x"])
      expect(isAllowedSubframeNavigation(url, context), url).toBe(false);
  }
  expect(isAllowedSubframeNavigation(relay, packaged)).toBe(true);
  expect(isAllowedSubframeNavigation(relay)).toBe(false);
  expect(isAllowedSubframeNavigation(`${devServerUrl}/sandbox-frame.html`, development)).toBe(true);
  expect(isAllowedSubframeNavigation(`${devServerUrl}/`, development)).toBe(false);
  expect(isAllowedSubframeNavigation("http://localhost:5174/sandbox-frame.html", development)).toBe(false);
});

it.each([
  ["clipboard-sanitized-write", true, productionEntryUrl, true],
  ["clipboard-sanitized-write", false, "about:srcdoc", false],
  ["clipboard-sanitized-write", false, productionEntryUrl, false],
  ["clipboard-sanitized-write", true, "https://evil.example/", false],
  ["media", true, productionEntryUrl, false],
])("%s asked by the main frame (%s) at %s: %s", (permission, isMainFrame, requestingUrl, granted) => {
  expect(shouldGrantRendererPermission({ permission, isMainFrame, requestingUrl, productionEntryUrl })).toBe(granted);
});

describe("the relay page", () => {
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-relay-"));
  const relayPage = pathToFileURL(
    fileURLToPath(new URL("../../../ui/static/public/sandbox-frame.html", import.meta.url)),
  );
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    writeFileSync(
      join(folder, "embedding.html"),
      `<iframe id="app" sandbox="allow-scripts" src="${relayPage.href}"></iframe><iframe id="other" srcdoc=""></iframe>
       <script>
         const answers = [];
         addEventListener("message", (event) => answers.push([event.origin, event.data]));
       </script>`,
    );
    browser = await puppeteer.launch({
      executablePath: findBrowser() ?? "chromium",
      headless: true,
      args: ["--allow-file-access-from-files", ...(process.getuid?.() === 0 ? ["--no-sandbox"] : [])],
    });
    page = await browser.newPage();
  });
  afterAll(async () => {
    await browser?.close();
    rmSync(folder, { recursive: true, force: true });
  });

  /** Posts each message to the relay page and gives what its documents answered. */
  async function post(messages: { from?: "other"; data: unknown }[]): Promise<unknown[]> {
    await page.goto(pathToFileURL(join(folder, "embedding.html")).href, { waitUntil: "load" });
    const answers: unknown = await page.evaluate(`(async () => {
      const target = document.getElementById("app").contentWindow;
      for (const { from, data } of ${JSON.stringify(messages)}) {
        if (from) document.getElementById("other").contentWindow.eval(
          "parent.document.getElementById('app').contentWindow.postMessage(" + JSON.stringify(data) + ", '*')");
        else target.postMessage(data, "*");
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
      while (answers.length === 0) await new Promise((resolve) => setTimeout(resolve, 20));
      return answers;
    })()`);
    return Array.isArray(answers) ? answers : [];
  }

  const answering = (text: string) => `<!doctype html><body><script>parent.postMessage("${text}", "*")</script></body>`;
  const type = "qor-sandbox-doc";

  it("shows the first document that its parent posts, and only that", async () => {
    expect(
      await post([
        { from: "other", data: { type, doc: answering("from another window") } },
        { data: null },
        { data: { type: "other", doc: answering("of another type") } },
        { data: { type, doc: 7 } },
        { data: { type, doc: answering("first") } },
        { data: { type, doc: answering("second") } },
      ]),
    ).toEqual([["null", "first"]]);
  });

  it("keeps the document from the network and from frames, and lets it show what it brings along", async () => {
    const doc = `<!doctype html><body>
      <img src="data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7">
      <img src="https://x.example/a.png"><iframe src="data:text/html,x"></iframe>
      <script>
        const refused = new Set();
        addEventListener("securitypolicyviolation", async (event) => {
          refused.add(event.effectiveDirective);
          await document.images[0].decode();
          if (refused.size === 3) parent.postMessage([...refused].sort(), "*");
        });
        fetch("https://x.example/").catch(() => {});
      </script></body>`;
    const [answer] = await post([{ data: { type, doc } }]);
    expect(answer).toEqual(["null", ["connect-src", "frame-src", "img-src"]]);
  });
});
