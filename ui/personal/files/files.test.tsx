/*
 * Tests the file list from query to screen against a fake engine: which queries are refused, how a
 * page is read, how sizes and handoff texts come out, and what the page shows while a new list
 * loads. One engine serves the whole run, and tests that send requests first set the answers they
 * need.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * These are imported dynamically because static imports would be evaluated before the engine has
 * started and its address has been set.
 */
const { FilesPage } = await import("./files-page");
const { listArtifacts, parseArtifactPage, validateArtifactQuery } = await import("./artifact-list");
const { fileHandoffDraft, fileQuestionTarget, formatFileListSize } = await import("./file-texts");
afterAll(engine.stop);

// The second query is 102 characters long with its spaces and passes once trimmed to 100.
// "toString" guards against a kind check that looks names up in a plain object.
it.each([
  [{}, "scope=mine&limit=50"],
  [{ q: ` ${"x".repeat(100)} `, kind: "" }, `scope=mine&q=${"x".repeat(100)}&limit=50`],
  [{ q: "x".repeat(101) }, "Search must be at most 100 characters."],
  [{ kind: "toString" }, "Unknown file type."],
  [{ agentId: "" }, "Unknown teammate."],
  [{ limit: 2.5 }, "Page size must be 1 to 100."],
  [{ cursor: "a/b" }, "The list position is invalid. Reload the list."],
])("%j is asked for as %s", (query, expected) => {
  const checked = validateArtifactQuery(query);
  expect("refusal" in checked ? checked.refusal : checked.query).toBe(expected);
});

it("asks nothing that the engine would refuse", async () => {
  engine.answer([{}]);
  await expect(listArtifacts({ limit: 0 })).rejects.toMatchObject({ status: 400 });
  // An answer was prepared, so the rejection has to come from the check before sending, not from
  // the engine.
  expect(engine.requests).toEqual([]);
  // A dropped connection must give the text for an unanswered request.
  engine.answer(() => "drop");
  await expect(listArtifacts({})).rejects.toThrow("Could not reach the server.");
});

it.each([
  [0, "0 B"],
  [1536, "2 KB"],
  [1024 * 1024, "1.0 MB"],
])("%i bytes read %s", (bytes, text) => expect(formatFileListSize(bytes)).toBe(text));

/**
 * Holds just the three fields a summary requires, so what a test adds through `more` is what it is
 * about.
 */
const file = (id: string, more: object = {}) => ({
  id,
  title: `File ${id}`,
  createdAt: "2026-01-05T10:00:00Z",
  ...more,
});

it("shows what it can of a page, and asks the agent that made the file", () => {
  // Each value breaks one rule: a negative size becomes 0, the unknown kind is labelled "File",
  // the entry without a title is dropped, and a cursor of 201 characters is one too long and
  // becomes null.
  const page = parseArtifactPage({
    artifacts: [file("a", { size: -5, kind: "sculpture", agentId: "g1" }), { id: "b" }],
    nextCursor: "x".repeat(201),
  });
  const [only] = page.artifacts;
  if (!only) throw new Error("no file");
  expect(page).toMatchObject({ nextCursor: null, dropped: 1, artifacts: [{ size: 0 }] });
  expect(fileHandoffDraft(only)).toContain("Type: File\nArtifact id: a\n");
  expect(fileQuestionTarget(only, [{ id: "g1", slug: "almanac" }])).toBe("almanac");
  expect(fileQuestionTarget(only, [])).toBe("ossen-orchestrator");
});

it("offers no further page of a list that is being replaced", async () => {
  engine.answer(({ path }) => {
    if (path.startsWith("/api/user/agents")) return { json: { agents: [] } };
    // The request for images is never answered, which holds the page in its loading state while
    // the last two checks run.
    return path.includes("kind=image") ? "hang" : { json: { artifacts: [file("a")], nextCursor: "n" } };
  });
  const user = userEvent.setup();
  render(
    <MemoryRouter>
      <FilesPage />
    </MemoryRouter>,
  );
  expect(await screen.findByRole("button", { name: "Load more" })).toBeTruthy();
  await user.click(screen.getByRole("button", { name: "Images" }));
  // The old cursor "n" belongs to the unfiltered list, so its button must go as soon as another
  // filter is chosen, not when the new list arrives.
  expect(screen.queryByRole("button", { name: "Load more" })).toBeNull();
  expect(screen.getByText("Loading files...")).toBeTruthy();
});
