/*
 * A local server plays the release host: it answers with a feed and an installer that the tests
 * can alter, while a real client checks, downloads and installs. The installer is a shell script
 * that leaves a file behind when it runs, so the existence of that file tells whether an update
 * was carried out. The refusals come first and must leave no such file; the last test lets a
 * genuine release through. One client serves the tests until it is stopped, and the last test
 * starts another on the same data folder.
 */
import { createHash } from "node:crypto";
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { askHost, type Client, forget, freePort, seesText, signIn, startClient } from "./client";
import { pressDrawn } from "./drawn";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const folder = mkdtempSync(join(tmpdir(), "tamberlyn-updates-"));
const installed = join(folder, "installed");
/**
 * Writes its arguments to the file at installed. The 20,000 lines of padding, 10 bytes each, add
 * 200,000 bytes, so that the download has a middle to pause at.
 */
const installer = `#!/bin/sh\necho "$@" > '${installed}'\n${"# padding\n".repeat(20_000)}`;
const sha256 = createHash("sha256").update(installer).digest("hex");
const sha512 = createHash("sha512").update(installer).digest("base64");
const url = "Tamberlyn%20Setup.run";

/** What the release host serves; each test begins with a genuine release. */
let feed: string;
let sent: string;
/** The second half of an installer is sent after this. */
let half = Promise.resolve();
const server = createServer(async (request, response) => {
  if (request.url?.endsWith("latest.json")) {
    response.end(feed);
    return;
  }
  const middle = sent.length / 2;
  // The length counts characters, which equals the number of bytes only while the script is plain
  // ASCII.
  response.writeHead(200, { "content-length": sent.length }).write(sent.slice(0, middle));
  // Looked up at each request, so a test can put an open promise here beforehand and hold back the
  // second half.
  await half;
  response.end(sent.slice(middle));
});
const release = (files: object[]) => JSON.stringify({ version: "9.9.9", files });

let engine: RunningEngine;
let client: Client;
let env: Record<string, string>;

beforeAll(async () => {
  const port = await freePort();
  server.listen(port, "127.0.0.1");
  engine = await startEngine({ dataDir: join(folder, "engine"), quiet: true, isEmpty: true, extra: { people: [ada] } });
  env = { QOR_UPDATE_FEED: `http://127.0.0.1:${port}/releases` };
  client = await startClient({ engineUrl: engine.url, env });
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, ada.name);
});
// The server reads these two at request time, so a test may alter them any time before it starts
// the download.
beforeEach(() => {
  feed = release([{ url, sha256, sha512 }]);
  sent = installer;
});
afterAll(async () => {
  await client?.stop();
  if (client) forget(client);
  server.close();
  await engine?.close();
  rmSync(folder, { recursive: true, force: true });
});

const press = (title: string) => client.page.locator(`.update-card ::-p-text(${title})`).click();
const download = async () => {
  await askHost(client.page, "updaterCheck");
  await press("A new update is available");
};
const downloaded = () => {
  const cache = join(client.dataFolder, "updates");
  return readdirSync(cache).map((name) => join(cache, name));
};

/** What else could be pressed where the card stands. */
const coveredByCard = () => {
  const card = document.querySelector(".update-card");
  const place = card?.getBoundingClientRect() ?? new DOMRect();
  // The comparisons are strict, so a button that ends at 500 where the card begins at 500 is not
  // covered. The texts are returned so that a failure names the buttons.
  const isCovered = (button: Element) => {
    const { left, right, top, bottom } = button.getBoundingClientRect();
    return left < place.right && right > place.left && top < place.bottom && bottom > place.top;
  };
  return [...document.querySelectorAll("button")]
    .filter((button) => button !== card && isCovered(button))
    .map((button) => button.textContent);
};

/** The user is told why, and the version that runs goes on running. */
async function isRefused(sentence: string): Promise<void> {
  const refused = { status: "error", error: expect.stringContaining(sentence) };
  const check = async () => expect(await askHost(client.page, "updaterState")).toMatchObject(refused);
  await vi.waitFor(check);
  // Installing is requested although the update was refused, because the refusal has to hold
  // against a direct call too.
  await askHost(client.page, "updaterInstall");
  expect(await askHost(client.page, "getAppVersion")).not.toBe("9.9.9");
  expect(existsSync(installed)).toBe(false);
}

const other = createHash("sha256").update("another file").digest("hex");
const swap = () => {
  // Both words have four letters, so the size stays the same and only the digests can give the
  // change away.
  sent = installer.replace("echo", "exec");
};

// The installer is a shell script, which Windows cannot run.
describe.runIf(process.platform !== "win32")("an update", () => {
  test.each<[string, () => void, string]>([
    ["an installer with other bytes", swap, "The installer is not the one that the update feed describes"],
    [
      "an installer with other bytes, in a feed with one digest",
      () => {
        swap();
        feed = release([{ url, sha256 }]);
      },
      `sha256 mismatch: expected ${sha256}, got `,
    ],
    [
      "a digest of another file",
      () => {
        // The sha512 is still right here, so one matching digest must not make up for another that
        // differs.
        feed = release([{ url, sha512, sha256: other }]);
      },
      `sha256 mismatch: expected ${other}, got ${sha256}`,
    ],
    [
      "a digest that is none",
      () => {
        feed = release([{ url, sha512, sha256: 1234 }]);
      },
      'feed publishes a sha256 but none matches the downloaded file "Tamberlyn Setup.run" — refusing to install',
    ],
    [
      "a feed without its digests",
      () => {
        feed = release([{ url }]);
      },
      "The update feed gives no digest, so nothing can prove the installer genuine",
    ],
  ])("is refused with %s", async (_name, tamper, sentence) => {
    tamper();
    await download();
    await isRefused(sentence);
  });

  test("is refused when its installer was overwritten after the check, on request and when the client ends", async () => {
    await download();
    await seesText(client.page, "Restart to update");
    // The card offers the restart only after the check has passed, so the change comes between
    // check and installation. The length is again unchanged.
    for (const path of downloaded()) writeFileSync(path, installer.replace("echo", "exec"));
    await press("Restart to update");
    await isRefused("update integrity not verified — refusing to install");
    await client.stop();
    expect(existsSync(installed)).toBe(false);
  });

  test("is offered by the menu, shows how far it is, and is installed on request", async () => {
    // The test before has stopped its client. The same data folder keeps Ada signed in, as her
    // name appears without a new sign-in.
    client = await startClient({ engineUrl: engine.url, env, dataFolder: client.dataFolder });
    await seesText(client.page, ada.name);
    expect(existsSync(installed)).toBe(false);
    let finish = () => {};
    half = new Promise((resolve) => {
      // The executor runs at once, so finish is the real resolver before the download begins.
      finish = resolve;
    });
    await client.page.keyboard.press("Alt");
    await pressDrawn(client.page, "menuitem", "Check for Updates…");
    await pressDrawn(client.page, "button", "Download");
    // Accepts 1% to 99%, but neither 0% nor 100%. The server holds back the second half until
    // finish is called, so the progress stands still long enough to be seen.
    const isUnderWay = () =>
      /^Downloading update…[1-9]\d?%$/.test(document.querySelector(".update-card")?.textContent ?? "");
    await client.page.waitForFunction(isUnderWay);
    finish();
    await seesText(client.page, "Restart to update");
    await client.page.setViewport({ width: 800, height: 400 });
    expect(await client.page.evaluate(coveredByCard)).toEqual([]);
    await press("Restart to update");
    // Reading throws until the script has written its file, and waitFor tries again. The exact
    // content shows that the installer was given this one argument and no other.
    await vi.waitFor(() => expect(readFileSync(installed, "utf8")).toBe("--force-run\n"));
  });
});
