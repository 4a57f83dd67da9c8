/*
 * Puts the client through failures from outside: a dead or silent line, a crashed browser, a
 * killed program, damaged files, a full disk, a home that can't be written and a missing browser.
 * The first tests share the stage's client and follow one another, so the sign-in of the first is
 * what the crash and the kill must preserve. Others start a client of their own and clean up after
 * it, as their surroundings would spoil the shared one.
 */
import { execFileSync } from "node:child_process";
import { appendFileSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { fill, forget, seesText, signIn } from "./client";
import { pressDrawn } from "./drawn";
import { eventually, Stage } from "./stage";
import { CHANNEL_BOX, openChannel } from "./together-window";

const ada = { name: "Ada", email: "ada@test.example", password: "correct horse" };
const stage = new Stage({ isEmpty: true, extra: { people: [ada], channels: [{ name: "lab", members: [ada.email] }] } });
const signInAsAda = () => signIn(stage.page, ada.email, ada.password);

/** Boxes are the shell's own and hidden from the page's scripts, but not from those who have the screen read to them. */
const seesBox = (text: string) =>
  eventually(async () => expect(JSON.stringify(await stage.page.accessibility.snapshot())).toContain(text));

test("the engine cannot be reached, or takes its time", async () => {
  await stage.wire.cut();
  await signInAsAda();
  await seesText(stage.page, "Could not reach the server. Check your connection and try again.");

  await stage.wire.mend();
  // A cut line fails at once, while a stalled one leaves the request open, which is what keeps
  // "Signing in..." on the screen. The same mend ends both.
  stage.wire.stall();
  await signInAsAda();
  await seesText(stage.page, "Signing in...");
  await stage.wire.mend();
  await seesText(stage.page, ada.name);

  await openChannel(stage.page, "lab");
  await stage.wire.cut();
  // Loaded again without a line, the page has to say what is going on by itself; the channel then
  // returns without being opened again.
  await stage.page.reload();
  await seesText(stage.page, "What you had open comes back with the connection.");
  await stage.wire.mend();
  await stage.page.waitForSelector(CHANNEL_BOX);
});

test("the browser under the window dies: the window comes back, signed in", async () => {
  const { browser } = stage.client;
  const root = await browser.target().createCDPSession();
  // Not awaited, as the browser dies before it can answer. The listener on the next line is thus
  // in place before the connection drops, and the catch takes the failed answer.
  root.send("Browser.crash").catch(() => {});
  await new Promise((resolve) => browser.once("disconnected", resolve));
  await stage.client.attachAgain();
  await seesText(stage.page, ada.name);
});

test("the program is killed, and started again at once while the engine answers nothing", async () => {
  await stage.client.stop("SIGKILL");
  // Stalled before the start, so the name that appears can't have come from the engine.
  stage.wire.stall();
  await stage.startAgain();
  await seesText(stage.page, ada.name);
  await stage.wire.mend();
});

test.skipIf(process.platform === "win32")(
  "the terminal is closed under the program, which goes on quietly",
  async () => {
    const client = await stage.start();
    onTestFinished(async () => {
      await client.stop();
      forget(client);
    });
    client.closeTerminal();
    await signIn(client.page, ada.email, ada.password);
    await seesText(client.page, ada.name);
    const secondsWorked = () => {
      // The processor time comes as hours, minutes and seconds, and each part is added to sixty
      // times the sum so far: 00:01:05 gives 0, then 1, then 65.
      const time = execFileSync("ps", ["-o", "time=", "-p", String(client.pid)], { encoding: "utf8" });
      return time.split(":").reduce((sum, part) => sum * 60 + Number(part), 0);
    };
    const before = secondsWorked();
    await new Promise((resolve) => setTimeout(resolve, 6000));
    // A program stuck in a loop over its lost output would use nearly the whole 6 seconds.
    expect(secondsWorked() - before).toBeLessThan(3);
  },
);

test("what the program keeps on disk is damaged", async () => {
  const { dataFolder } = stage.client;
  const databases = () => readdirSync(dataFolder).filter((name) => name.startsWith("qor-desktop.db"));
  // Stopped first, or the running program could write over the damage.
  await stage.client.stop();
  for (const name of [...databases(), "secrets.v1.json", "instance.lock"])
    writeFileSync(join(dataFolder, name), "rust".repeat(4096));
  await stage.startAgain();
  await seesBox("was damaged");
  // The listing takes names that begin like the database, so this finds the broken one, set aside
  // under a new name.
  expect(databases().join()).toContain("damaged");
  await pressDrawn(stage.page, "button", "OK");
  await signInAsAda();
  await seesText(stage.page, ada.name);
  await stage.page.evaluate(() => {
    location.hash = "#/console";
  });
  await seesText(stage.page, "Secure storage on this device was reset or is locked");
});

test("the disk is full", async ({ skip }) => {
  const dataFolder = mkdtempSync(join(tmpdir(), "tamberlyn-tiny-"));
  try {
    execFileSync("mount", ["-t", "tmpfs", "-o", "size=64m", "tmpfs", dataFolder], { stdio: "ignore" });
  } catch {
    // Mounting needs rights that the test may not have. The folder is removed before skip, which
    // ends the test here.
    rmSync(dataFolder, { recursive: true });
    skip("only root can make a small disk");
  }
  const filler = join(dataFolder, "filler");
  // 2 to the power of 26 bytes are 64 MiB, the size of the whole disk. One append therefore can't
  // fit: it takes what room there is and then fails, as fillUp expects.
  const padding = Buffer.alloc(2 ** 26);
  const fillUp = () => expect(() => appendFileSync(filler, padding)).toThrow("ENOSPC");
  // Started while there is still room; the disk is filled right afterwards.
  let client = await stage.start({ dataFolder });
  fillUp();
  // The browser, which still starts, gives some room back.
  const filling = setInterval(fillUp, 20);
  try {
    await signIn(client.page, ada.email, ada.password);
    await seesText(client.page, ada.name);
    clearInterval(filling);

    const draft = "A long thought. ".repeat(3000);
    const findsDraft = async () => {
      await openChannel(client.page, "lab");
      expect(await client.page.$eval(CHANNEL_BOX, (box) => "value" in box && box.value)).toBe(draft);
    };
    await openChannel(client.page, "lab");
    await fill(client.page, CHANNEL_BOX, draft);
    await seesText(client.page, "This computer's disk is full.");
    await client.page.reload();
    await findsDraft();
    // Room is made before the stop, so that the draft can reach the disk. It is filled again
    // before the start, which has to find the draft on a full disk.
    rmSync(filler);
    await client.stop();
    fillUp();
    client = await stage.start({ dataFolder });
    await findsDraft();
  } finally {
    clearInterval(filling);
    await client.stop();
    // Lazy, so that a file still held open does not prevent it. The folder can be removed only
    // once the disk is off it.
    execFileSync("umount", ["--lazy", dataFolder]);
    rmSync(dataFolder, { recursive: true });
  }
});

test("the home folder can't be written", async () => {
  // A plain file stands where the home should be, so no folder can be made beneath it. Unlike
  // missing permissions, this holds for root as well.
  const home = join(mkdtempSync(join(tmpdir(), "tamberlyn-home-")), "file");
  writeFileSync(home, "");
  const client = await stage.start({ env: { HOME: home, XDG_DATA_HOME: "", XDG_CONFIG_HOME: "", XDG_CACHE_HOME: "" } });
  onTestFinished(async () => {
    await client.stop();
    forget(client);
    rmSync(dirname(home), { recursive: true });
  });
  await seesText(client.page, "Enter your email and password to continue");
});

test("there is no browser", async () => {
  // The failure becomes a text to search. Had the start succeeded, the client itself would be here
  // and the checks would fail.
  const failure = await stage.start({ env: { QOR_BROWSER: "/nowhere/chromium" } }).catch(String);
  expect(failure).toContain("it ended with the code 1");
  expect(failure).toContain("There is no browser at /nowhere/chromium.");
});
