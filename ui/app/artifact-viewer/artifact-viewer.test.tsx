/*
 * Drives the artifact viewer from the event that asks for an artifact to what the window then
 * shows, with a fake engine behind it. The id in the event decides the answer: a few ids stand for
 * a missing record, a drawing or a long text, and others get a plain text artifact. The engine's
 * address is set before the viewer is loaded, hence the imports in the middle of the setup.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { openPlace } = await import("@core");
const { ArtifactViewerHost } = await import("./index");

/**
 * Has to equal MOST_CHARACTERS of the viewer, which is not exported.
 */
const MOST = 200_000;
/**
 * Served as JSON, so two quotes are added: "over" arrives with 200,003 characters. In "noisy" the
 * control character puts the text over the limit as well.
 */
const CONTENTS: Record<string, string> = {
  full: "x".repeat(MOST),
  over: "x".repeat(MOST + 1),
  noisy: `\0${"x".repeat(MOST)}`,
};
const KINDS: Record<string, string> = { page: "html", night: "image", drawing: "image" };

let contentStatus = 200;
beforeEach(() => {
  contentStatus = 200;
  engine.answer(({ path }) => {
    // For "/api/artifacts/night/content" this gives "night" and "/content". For the record itself
    // the last part is undefined, which tells the two requests apart. Other paths give an empty
    // id.
    const [, id = "", content] = /^\/api\/artifacts\/(\w+)(\/content)?$/.exec(path) ?? [];
    if (id === "gone") return { status: 404 };
    if (id === "empty") return { json: {} };
    // The record calls it an image, and this header alone makes the viewer treat it as a drawing.
    if (id === "drawing" && content) return { text: "<svg/>", headers: { "content-type": "image/svg+xml" } };
    if (content) return { status: contentStatus, json: CONTENTS[id] ?? id };
    // The control character in the title has to be gone on screen, so looking for "The second" by
    // name checks that too.
    return { json: { artifact: { id, title: `The \u0007${id}`, kind: KINDS[id] ?? "text", size_bytes: 2048 } } };
  });
});
// Gives window.fetch back after the test that holds an answer.
afterEach(() => vi.restoreAllMocks());

/**
 * Takes any value, so that a test can also send an id that is no string.
 */
const open = (id: unknown) =>
  act(() => void window.dispatchEvent(new CustomEvent("qor:artifact-record-open", { detail: { id } })));
const contentRequests = () => engine.requests.filter(({ path }) => path.endsWith("/content"));

it("shows the newest artifact that was asked for, whatever answer comes last", async () => {
  render(<ArtifactViewerHost />);
  const real = window.fetch;
  let answerFirst = () => {};
  vi.spyOn(window, "fetch").mockImplementation(async (...request) => {
    const answer = await real(...request);
    // The engine has answered by now, but the viewer does not get to see it until answerFirst is
    // called. The second request passes straight through.
    if (String(request[0]).endsWith("/first")) await new Promise<void>((resolve) => (answerFirst = resolve));
    return answer;
  });
  open("first");
  // Makes sure that the first request is under way before the second begins.
  await waitFor(() => expect(engine.requests).toHaveLength(1));
  open("second");
  const dialog = await screen.findByRole("dialog", { name: "Artifact: The second" });
  await act(async () => answerFirst());
  // Gives the late answer time to do its harm. A check right after its release could pass too
  // early.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(dialog.isConnected).toBe(true);
  expect(screen.getByText("TEXT · 2.0 KB")).toBeTruthy();
});

it.each([
  ["on another screen", () => location.assign("#/missions")],
  ["on the same screen", () => void openPlace({ kind: "channel", slug: "firmware" })],
])("makes way for another place that is opened %s", async (_where, go) => {
  location.hash = "/chat";
  // The hashchange event comes later than the assignment. Waiting for it keeps this move from
  // counting as one that closes the dialog opened below.
  await new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  render(<ArtifactViewerHost />);
  open("short");
  await screen.findByRole("dialog");
  act(go);
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
});

it.each([
  ["gone", "Artifact unavailable (404)"],
  ["empty", "Artifact unavailable"],
])("says of the artifact %s: %s", async (id, text) => {
  render(<ArtifactViewerHost />);
  // The number is no valid id and must not leave a dialog behind.
  open(7);
  open(id);
  expect((await screen.findByRole("status")).textContent).toBe(text);
  expect(screen.queryByRole("dialog")).toBeNull();
});

it.each([
  // The quotes of the JSON text count as well.
  ["short", false],
  ["over", true],
  ["noisy", true],
])("says whether the text %s is whole", async (id, truncated) => {
  render(<ArtifactViewerHost />);
  open(id);
  await waitFor(() => expect(document.querySelector(".artifact-text")).toBeTruthy());
  expect(screen.queryByText("Preview truncated — download for the full artifact.") !== null).toBe(truncated);
  expect(document.querySelector(".artifact-text")?.textContent?.length).toBeLessThanOrEqual(MOST);
  // Some letters take the browser the square of their number, so that only what is in view may be laid out. A word stays whole.
  const parts = [...document.querySelectorAll(".artifact-text .written-part")];
  // A short text is laid out whole, while one over the limit is split into parts.
  expect(parts.length > 0).toBe(truncated);
  expect(parts.every(({ textContent }) => textContent.length <= 4000)).toBe(true);
});

it("never asks for a page's content before the download, and says why that failed", async () => {
  contentStatus = 503;
  render(<ArtifactViewerHost />);
  open("page");
  await screen.findByText("This html artifact is download-only — it never renders inline.");
  expect(contentRequests()).toHaveLength(0);
  await userEvent.click(screen.getByRole("button", { name: "Download" }));
  expect((await screen.findByRole("alert")).textContent).toBe("download failed (503)");
  // The content still answers 503, so this dialog shows a failure of its own. The text of the
  // failed download must be gone, because the host keys the dialog by the artifact's id and so
  // starts it afresh.
  open("other");
  await screen.findByRole("dialog", { name: "Artifact: The other" });
  expect(screen.queryByText("download failed (503)")).toBeNull();
});

it("keeps no picture in memory that nobody sees", async () => {
  const made = vi.fn(() => "blob:night");
  const revoked = vi.fn();
  Object.assign(URL, { createObjectURL: made, revokeObjectURL: revoked });
  render(<ArtifactViewerHost />);
  open("night");
  expect((await screen.findByAltText("The night")).getAttribute("src")).toBe("blob:night");
  // Closing removes the picture, and that has to release its address.
  fireEvent.keyDown(document.body, { key: "Escape" });
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(revoked).toHaveBeenCalledWith("blob:night");
});

it("shows a drawing only in a frame of its own, since a small one can keep the window busy for ever", async () => {
  render(<ArtifactViewerHost />);
  open("drawing");
  const frame = await screen.findByTitle("The drawing");
  // Without allow-same-origin the frame gets an opaque origin, so scripts in it cannot reach the
  // window around it.
  expect(frame.getAttribute("sandbox")).toBe("allow-scripts");
  expect(document.querySelector("img")).toBeNull();
});
