import { afterEach, expect, it, vi } from "vitest";
import { installDesktop, type Shell, type ShellApp } from "../../shell";
import { standIn } from "../../shell/test-desktop";
import { EXPECTED_INVOKE_CHANNELS, runIpcSelfCheck } from "./ipc-selfcheck";

afterEach(() => {
  vi.restoreAllMocks();
});

function desktopWith(channels: () => string[], isPackaged = false): void {
  // `channels` is passed on as a function, so that a test can also let the listing itself throw.
  installDesktop(standIn<Shell>({ app: standIn<ShellApp>({ isPackaged }), requests: { handle() {}, channels } }));
}

it("expects no channel twice", () => {
  expect(new Set(EXPECTED_INVOKE_CHANNELS).size).toBe(EXPECTED_INVOKE_CHANNELS.length);
});

it("stops a development build that lacks a handler, and only reports it in an installed one", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const incomplete = () =>
    EXPECTED_INVOKE_CHANNELS.filter((channel) => !["qor:wiki-view-reload", "qor:boot-mark"].includes(channel));
  // The names must come in the order of the expected list, not in that of the filter above, and
  // the `$` admits no third one.
  const gap = /2 bridge request.*: qor:boot-mark, qor:wiki-view-reload$/;
  desktopWith(incomplete);
  expect(runIpcSelfCheck).toThrow(gap);
  desktopWith(incomplete, true);
  // The same gap must not throw here, or the test would end before it looks at the report.
  runIpcSelfCheck();
  expect(error).toHaveBeenLastCalledWith(expect.stringMatching(gap));
});

it("passes with more handlers than it needs, and without a list of them", () => {
  const info = vi.spyOn(console, "info").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  desktopWith(() => [...EXPECTED_INVOKE_CHANNELS, "qor:trial"]);
  runIpcSelfCheck();
  expect(info).toHaveBeenCalledWith(expect.stringContaining(`OK — ${EXPECTED_INVOKE_CHANNELS.length} invoke channels`));
  desktopWith(() => {
    throw new Error("no list");
  });
  // This desktop is not packaged either, yet a registry that cannot be listed leads to one warning
  // instead of a stop.
  runIpcSelfCheck();
  expect(warn).toHaveBeenCalledOnce();
});
