/*
 * Tests the artifact panel from outside: the policy put into previews, download names, tabs, and
 * the conditions under which a running preview is stopped. The stop tests imitate a preview that
 * blocks the window, holds up the browser or floods it with messages. Each also checks a harmless
 * case first, so that a slow host or an idle window does not end a preview. Fake timers stand in
 * for the waiting.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, onTestFinished, vi } from "vitest";
import type { Artifact } from "..";
import { ArtifactPanel } from ".";
import { artifactDownloadName } from "./artifact-download";
import { previewDocument } from "./preview-document";

const PAGE: Artifact = { id: "a1", type: "html", title: "Frost Map", content: "<html><body>Map</body></html>" };

it("shows nothing in a preview that is not held back by its policy", () => {
  // The policy has to open the head, because a policy in a meta element does not govern what comes
  // before it.
  const policy = /<head><meta http-equiv="Content-Security-Policy" content="default-src 'none'/;
  expect(previewDocument(PAGE).replace(/<head>.*<\/head>/, "")).toBe(PAGE.content);
  // Covers a whole page, a fragment without html or body, and an SVG, each of which needs the
  // policy.
  for (const artifact of [PAGE, { ...PAGE, content: "<b>x</b>" }, { ...PAGE, type: "svg" as const, content: "<svg/>" }])
    expect(previewDocument(artifact)).toMatch(policy);
});

it.each([
  [{}, "frost-map.html"],
  [{ type: "mermaid" as const }, "frost-map.mmd"],
  [{ type: "code" as const, language: "py" }, "frost-map.py"],
  [{ type: "code" as const }, "frost-map.txt"],
])("saves %j as %s", (fields, name) => {
  expect(artifactDownloadName({ ...PAGE, ...fields })).toBe(name);
});

it("begins another artifact on its own first tab, and never previews what has no preview", async () => {
  const { rerender } = render(<ArtifactPanel artifact={PAGE} onClose={vi.fn()} />);
  const frame = screen.getByTitle("Frost Map");
  // Scripts may run, but without "allow-same-origin" the page has an opaque origin and cannot
  // reach into the panel's document.
  expect(frame.getAttribute("sandbox")).toBe("allow-scripts");
  // The new id makes it another artifact, and its kind has no preview, so no tabs are left to
  // choose from.
  rerender(<ArtifactPanel artifact={{ ...PAGE, id: "a2", type: "react" }} onClose={vi.fn()} />);
  expect(screen.queryByRole("tab")).toBeNull();
  expect(screen.getByText("Preview isn't available for React components")).toBeTruthy();
  rerender(<ArtifactPanel artifact={PAGE} onClose={vi.fn()} />);
  await userEvent.click(screen.getByRole("tab", { name: "Code" }));
  expect(screen.getByRole("tabpanel").textContent).toContain(PAGE.content);
});

it("ends a preview in front of which the window stands still for who uses it", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The test window has to count as the one in use, whatever focus the test environment reports.
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const pass = (seconds: number) => act(() => vi.advanceTimersByTime(seconds * 1000));
  render(<ArtifactPanel artifact={PAGE} onClose={vi.fn()} />);
  pass(60);
  // The callback is never called, as if the window had stopped painting. A minute of this without
  // any input must leave the preview alone.
  const isPainted = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(1);
  pass(60);
  expect(screen.getByTitle("Frost Map").tagName).toBe("IFRAME");
  // From this key press on, someone is waiting for the window: after 3 seconds the preview still
  // runs, after 6 it is stopped.
  fireEvent.keyDown(document.body, { key: "a" });
  pass(3);
  expect(screen.queryByText("Preview stopped")).toBeNull();
  pass(3);
  expect(screen.queryByText("Preview stopped")).not.toBeNull();
  isPainted.mockRestore();
});

it("ends a preview that keeps the browser from passing on the host's answers, and none for a slow host", async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const getAppVersion = vi.fn(async () => "1.0.0");
  vi.stubGlobal("qor", { getAppVersion });
  const query = vi.fn(async () => {});
  // The new object inherits from the real navigator and replaces just `permissions`, whose query
  // the browser answers without the host.
  vi.stubGlobal("navigator", Object.create(navigator, { permissions: { value: { query } } }));
  render(<ArtifactPanel artifact={PAGE} onClose={vi.fn()} />);
  // The async form also lets promises settle between timers, so the answered calls really count as
  // answered.
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect(screen.queryByText("Preview stopped")).toBeNull();
  // A promise that never settles plays the silent host. While the browser still answers its own
  // query, the host alone is to blame and the preview stays.
  getAppVersion.mockReturnValue(new Promise(() => {}));
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect(screen.queryByText("Preview stopped")).toBeNull();
  // Now neither host nor browser answers, and that is what ends the preview.
  query.mockReturnValue(new Promise(() => {}));
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(screen.queryByText("Preview stopped")).not.toBeNull();
});

it("ends a preview that sends this window messages without rest, also from a frame of its own", () => {
  render(<ArtifactPanel artifact={PAGE} onClose={vi.fn()} />);
  const frame = screen.getByTitle<HTMLIFrameElement>("Frost Map").contentWindow;
  // `fireEvent` dispatches synchronously, so no time passes between the messages of a burst.
  const send = (source: object | null, messages: number) => {
    for (let sent = 0; sent < messages; sent++) fireEvent(window, Object.assign(new Event("message"), { source }));
  };
  // What the program's other windows and frames send is none of its business.
  send(window, 5000);
  // A hundred messages are ordinary traffic and must be tolerated.
  send(frame, 100);
  expect(screen.queryByText("Preview stopped")).toBeNull();
  // The source is not the preview's window but one whose parent it is, so messages from nested
  // frames have to count too.
  send({ parent: frame }, 2000);
  expect(screen.queryByText("Preview stopped")).not.toBeNull();
});

// In "replace" mode the panel takes the place of the messages, so its button must lead back by
// calling `onClose`.
it("offers the way back where it stands in the place of the messages", async () => {
  const onClose = vi.fn();
  render(<ArtifactPanel artifact={PAGE} mode="replace" onClose={onClose} />);
  await userEvent.click(screen.getByRole("button", { name: "Back to channel" }));
  expect(onClose).toHaveBeenCalled();
});
