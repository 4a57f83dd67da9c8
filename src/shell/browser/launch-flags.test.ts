/*
 * Starts real browsers through the test shell and checks how they behave as a whole: that they
 * make no requests of their own, that a busy sandboxed frame can't stall the page or cut it off
 * from its host, and that a crashed page returns without leaving a dump. Each test opens its own
 * desk and ends it in `finally`, so a failed expectation doesn't leave a browser running.
 */
import { chmodSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { findBrowser } from "../find-browser";
import { eventually, inPage, sessionOf, startTestShell } from "../test-shell";

test.skipIf(process.platform === "win32")("the browser asks no host and opens no page for its own sake", async () => {
  const asked: string[] = [];
  // Plain HTTP requests arrive here, and tunnels, as used for HTTPS, in the "connect" listener
  // below. Both are noted and refused.
  const proxy = createServer((request, response) => {
    asked.push(request.url ?? "");
    response.writeHead(502).end();
  });
  proxy.on("connect", (request, socket) => {
    asked.push(request.url ?? "");
    socket.destroy();
  });
  // Port 0 lets the system pick a free one, which is read back below.
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const { port } = proxy.address() as AddressInfo;
  const folder = mkdtempSync(join(tmpdir(), "shell-browser-"));
  const browser = join(folder, "browser");
  // A shell script stands in for the browser and adds the proxy to whatever flags it is given. It
  // needs `/bin/sh`, which is why Windows is skipped.
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@" --proxy-server=127.0.0.1:${port}\n`);
  chmodSync(browser, 0o700);
  const desk = startTestShell({ QOR_BROWSER: browser });
  try {
    const page = desk.page("quiet.html", "");
    const window = await desk.open(page);
    // Gives the browser time to ask for something unprompted; an empty list right after the start
    // would prove little.
    await delay(6000);
    expect(asked).toEqual([]);
    const { targetInfos } = await sessionOf(window).send("Target.getTargets");
    expect(targetInfos.map(({ url }) => url)).toEqual([page]);
  } finally {
    await desk.end();
    proxy.close();
    rmSync(folder, { recursive: true });
  }
});

test("a sandboxed frame that never rests holds up neither the page nor another such frame", async () => {
  const desk = startTestShell();
  try {
    // Tells its parent that it has loaded, then loops forever as soon as any message comes back.
    desk.page("frame.html", `<script>onmessage = () => { for (;;); }; parent.postMessage("stands", "*")</script>`);
    const window = await desk.open(desk.page("page.html", ""));
    // Resolves with undefined once the new frame has reported and been sent into its loop, or with
    // "never came" after ten seconds.
    const show = `new Promise((resolve) => {
      const frame = document.createElement("iframe");
      Object.assign(frame, { sandbox: "allow-scripts", src: "frame.html" });
      onmessage = () => resolve(frame.contentWindow.postMessage("run", "*"));
      document.body.append(frame);
      setTimeout(resolve, 10000, "never came");
    })`;
    await inPage(window, show);
    // The first frame is already looping here. This passes only if the page can still run the
    // script and the second frame can still load and report.
    expect(await inPage(window, show)).toBeUndefined();
  } finally {
    await desk.end();
  }
});

/**
 * Repeats the act 500 times per tick, with ticks asked for every millisecond.
 */
const often = (act: string) => `setInterval(() => { for (let count = 0; count < 500; count++) { ${act} } }, 1)`;
const TALK = `for (;;) { console.log("x".repeat(1000)); globalThis.reportError("x".repeat(1000)); }`;

test.each([
  ["talks to the console", `new Worker(URL.createObjectURL(new Blob([\`${TALK}\`]))); setTimeout(() => { ${TALK} })`],
  ["opens windows", often(`open("http://elsewhere.example/")`)],
  ["hands the focus to the page and back", often("focus(); parent.focus()")],
  [
    "makes others that may not load",
    `setInterval(() => {
      for (let count = 0; count < 30; count++) {
        const frame = document.body.appendChild(document.createElement("iframe"));
        frame.src = "http://elsewhere.example/";
        setTimeout(() => frame.remove(), 100);
      }
    }, 20)`,
  ],
])("a sandboxed frame that %s without rest doesn't cut the page off from its host", async (_name, script) => {
  const desk = startTestShell();
  try {
    // Forbids the sandboxed frame to load any frames of its own, which the last case tries over
    // and over.
    const policy = `<meta http-equiv="Content-Security-Policy" content="frame-src 'none'">`;
    desk.page("frame.html", `${policy}<body><script>${script}</script>`);
    const window = await desk.open(
      desk.page("page.html", `<iframe sandbox="allow-scripts" src="frame.html"></iframe>`),
    );
    // Lets the frame go on for a while first. Below, an answer that takes over three seconds loses
    // to the delay, whose undefined isn't 0, and is asked for again.
    await delay(3000);
    // The frame's own ones are gone with it.
    await eventually(async () => expect(await Promise.race([inPage(window, "frames[0].length"), delay(3000)])).toBe(0));
  } finally {
    await desk.end();
  }
});

test.runIf(process.platform === "linux")(
  "a page that crashes comes back, and nothing of its memory is kept",
  async () => {
    const desk = startTestShell();
    // With the home folder moved into the desk's, and no other configuration folder set, dumps
    // written beneath either default place would turn up in the search below.
    vi.stubEnv("HOME", desk.folder);
    vi.stubEnv("XDG_CONFIG_HOME", undefined);
    try {
      const window = await desk.open(desk.page("page.html", "<script>memory = 'a secret'</script>"));
      // Set from outside the page's own script, so a fresh load lacks it. The expected "a
      // secrettrue" is the text that the page sets again, followed by `true` for the missing mark.
      await inPage(window, "isFirst = true");
      // Not awaited, and its failure is ignored, since the page that should answer is the one that
      // crashes.
      sessionOf(window)
        .send("Page.crash")
        .catch(() => {});
      await eventually(async () => expect(await inPage(window, "memory + !globalThis.isFirst")).toBe("a secrettrue"));
      const written = readdirSync(desk.folder, { recursive: true, encoding: "utf8" });
      expect(written.filter((file) => file.endsWith(".dmp"))).toEqual([]);
    } finally {
      vi.unstubAllEnvs();
      await desk.end();
    }
  },
);
