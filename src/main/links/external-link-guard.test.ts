/*
 * Checks the ways an address from content can go: refused outright, opened at once, or opened once
 * the user agrees. Before each test a desktop is installed that records questions in `asked` and
 * opened addresses in `opened`, and replies with the button index in `answer`. Both arrays are
 * emptied and not replaced, as they are constants shared by all the tests.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { FIRST_PARTY_SUFFIXES } from "../../shared/link-safety";
import { installDesktop, type MessageBoxOptions, type RequestHandler } from "../../shell";
import { registerSecret } from "../egress/egress-guard";
import { ENGINE_URL } from "../egress/engine-url";
import { MAX_URL, openExternalConfirmed, openExternalGuarded, setupExternalLinkGuard } from "./external-link-guard";

const OURS = FIRST_PARTY_SUFFIXES[0] ?? "";
/**
 * These are positions in the guard's list of buttons, which is how the message box reports a
 * choice.
 */
const OPEN = 1;
const CANCEL = 0;

const opened: string[] = [];
const asked: MessageBoxOptions[] = [];
let answer = OPEN;

beforeEach(() => {
  opened.length = 0;
  asked.length = 0;
  answer = OPEN;
  installDesktop(
    Object.assign(Object.create(null), {
      // With no focused window the question is put without a parent.
      focusedWindow: () => null,
      showMessageBox: async (options: MessageBoxOptions) => {
        asked.push(options);
        return answer;
      },
      openExternal: async (url: string) => {
        // Throws before the address is recorded, so a failed hand-over leaves `opened` empty.
        if (url.includes("broken")) throw new Error("no browser");
        opened.push(url);
      },
    }),
  );
});
afterEach(() => void vi.restoreAllMocks());

/**
 * Called inside a test, since restoreAllMocks removes the spy again after each one.
 */
const logged = (level: "info" | "warn") => vi.spyOn(console, level).mockImplementation(() => {});

// The first address is padded to 8193 characters, one more than MAX_URL allows.
it.each<[string, unknown, string]>([
  ["too long", `https://${OURS}/`.padEnd(MAX_URL + 1, "x"), "missing or over-long URL"],
  ["no text", undefined, "missing or over-long URL"],
  ["a script", "javascript:alert(1)", "not http/https"],
  ["a file", "file:///etc/passwd", "not http/https"],
])("an address that is %s is refused without a question", async (_, url, reason) => {
  const warnings = logged("warn");
  expect(await openExternalGuarded(url)).toBe(false);
  expect([opened, asked]).toEqual([[], []]);
  expect(warnings).toHaveBeenCalledExactlyOnceWith(`[qor-desktop] Blocked external link (${reason})`);
});

it("the service's own links open at once", async () => {
  // Exactly 8192 characters still pass, because the guard refuses only what is longer.
  const longest = `https://${OURS}/`.padEnd(MAX_URL, "x");
  for (const url of [longest, `${ENGINE_URL}/runs`]) expect(await openExternalGuarded(url, "open")).toBe(true);
  expect(opened).toEqual([longest, `${ENGINE_URL}/runs`]);
  expect(asked).toEqual([]);
});

describe("the question", () => {
  it("names the host and has Cancel as its way out", async () => {
    expect(await openExternalGuarded("https://Docs.test", "docs")).toBe(true);
    // The parsed form is opened, with the host in lower case and a slash added, and it is the same
    // one the question showed.
    expect(opened).toEqual(["https://docs.test/"]);
    expect(asked).toEqual([
      {
        type: "question",
        title: "Open external link",
        message: "Open docs.test in your browser?",
        detail: "Full address:\nhttps://docs.test/",
        buttons: ["Cancel", "Open link"],
        defaultId: CANCEL,
        cancelId: CANCEL,
      },
    ]);
  });

  it("warns of every disguise", async () => {
    // Everything before the `@` is user info, so the real host is bücher.test although the address
    // begins with a first-party name. The link text names that first party too, which adds the
    // mismatch to the other two warnings.
    await openExternalGuarded(`https://${OURS}@bücher.test/${"x".repeat(2000)}`, `https://${OURS}/login`);
    expect(asked[0]).toMatchObject({ type: "warning", message: "Open bücher.test in your browser?" });
    // The guard joins the parts with a blank line, so splitting there gives them back in the order
    // it lists them.
    const [mismatch, idn, userinfo, address] = asked[0]?.detail?.split("\n\n") ?? [];
    expect(mismatch).toBe(
      `WARNING: the link text says "${OURS}" but it actually goes to "bücher.test". This is a common phishing trick.`,
    );
    expect(idn).toBe('This address uses international characters. Its raw form is "xn--bcher-kva.test".');
    expect(userinfo).toBe(
      "This address contains a username/password section, which can disguise the real destination.",
    );
    // `https:` is 6 characters and 394 more make 400, the most that is shown before the dots.
    expect(address).toMatch(/^Full address:\nhttps:.{394}\.\.\.$/);
  });

  it("that is declined opens nothing, and the log names the host alone", async () => {
    const notes = logged("info");
    answer = CANCEL;
    // The path and query are there to show that neither gets into the log.
    expect(await openExternalConfirmed(null, "https://docs.test/private?x", "docs")).toBe(false);
    expect(opened).toEqual([]);
    expect(notes).toHaveBeenCalledExactlyOnceWith("[qor-desktop] External link declined: docs.test");
  });
});

it("a failed hand-over is told to the user, a secret in the address to the log alone", async () => {
  registerSecret("cred", "launch-credential-7");
  const warnings = logged("warn");
  // This host is not first-party, so the question comes first and is agreed to; only then does the
  // opening fail.
  expect(await openExternalGuarded("https://broken.test")).toBe(false);
  // A first-party address raises no question, so whatever this call asked would show up as an
  // extra box below.
  expect(await openExternalGuarded(`https://${OURS}/?t=launch-credential-7`)).toBe(false);
  expect(opened).toEqual([]);
  const failed = { title: "Link not opened", message: "Couldn't open the link in a browser.", detail: "no browser" };
  // The first entry is the question about broken.test. The array match also checks the length, so
  // exactly one failure box may follow.
  expect(asked.slice(1)).toMatchObject([failed]);
  expect(warnings.mock.calls).toEqual([
    ["[qor-desktop] External link open failed:", "no browser"],
    ["[qor-desktop] External link open failed:", expect.stringContaining("[egress-guard] blocked openExternal url")],
  ]);
});

it("a page's request is answered with what happened", async () => {
  const handlers: RequestHandler[] = [];
  const registry = { handle: (_: string, handler: RequestHandler) => void handlers.push(handler), channels: () => [] };
  setupExternalLinkGuard(registry, { windowOf: () => null });
  // `expect.unreachable` is handed over uncalled, so it fails the test only if no handler was
  // registered. The first argument plays the request's event, from which the handler takes `page`.
  const ask = (...args: unknown[]) => Reflect.apply(handlers[0] ?? expect.unreachable, null, [{ page: {} }, ...args]);
  expect(await ask("https://docs.test", "docs")).toEqual({ opened: true });
  // A url that is no string is still answered and does not reject, so the page learns that nothing
  // opened.
  expect(await ask(7)).toEqual({ opened: false });
});
