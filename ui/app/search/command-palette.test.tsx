import type { QorBridge } from "@shared/bridge";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { HashRouter } from "react-router";
import { afterAll, beforeEach, describe, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { typeAtOnce } from "../../core/session/testing/type-at-once";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
const { clearUserAuth, initAuth } = await import("../../core/session");
const { openPlace } = await import("@core");
const { CommandPalette } = await import("./index");
await (await import("./command-palette")).OpenPalette.fetch();

const CHANNELS = [
  { id: "c1", slug: "Lab-frost", name: "Frost lab" },
  { id: "c2", slug: "orders", name: "" },
  { id: "c3", name: "without a slug" },
  { id: "c4", slug: "directory", name: "directory" },
  { id: "d1", slug: "dm-1", name: "dm-1", peer_id: "u2", peer_name: "Ines Haverkamp" },
];
const AGENTS = [
  { id: "a1", slug: "scattered", name: "Five rows of salt", description: "" },
  { id: "a2", slug: "far", name: "Far", description: `${"~".repeat(1200)}frost` },
  { id: "a3", slug: "locked", name: "Frost locked", locked: 1 },
];
const HIT = {
  messageId: "m1",
  channelId: "c1",
  channelSlug: "Lab-frost",
  createdAt: new Date().toISOString(),
  snippet: "No «frost» tonight",
  authorName: "Ines Haverkamp",
};

let search: EngineAnswer;
beforeEach(() => {
  search = { json: { results: [HIT], nextCursor: null } };
  engine.answer(({ path }) => {
    if (path.startsWith("/api/me/search/messages")) return search;
    if (path.startsWith("/api/channels/Lab-frost/messages/")) return { status: 404 };
    return path.startsWith("/api/user/agents") ? { json: { agents: AGENTS } } : {};
  });
});

async function openPalette({
  role = "user",
  mode = "new",
}: {
  role?: "user" | "admin";
  mode?: "new" | "classic";
} = {}) {
  localStorage.setItem("qor:ui-mode", mode);
  window.location.hash = "#/files";
  const members: Partial<QorBridge> = {
    getAuth: async () => ({ token: "mine", user: { id: "u", name: "Ada", email: "a@b.example", role } }),
    getChannels: async () => CHANNELS.map((channel) => ({ slug: "", ...channel })),
  };
  installFakeHost(members);
  await initAuth();
  render(
    <HashRouter>
      <button type="button">Before</button>
      <CommandPalette />
    </HashRouter>,
  );
  screen.getByText("Before").focus();
  const user = userEvent.setup();
  await user.keyboard("{Control>}k{/Control}");
  return user;
}

const labels = () => screen.queryAllByRole("option").map((row) => row.querySelector(".cut")?.textContent);
const searches = () => engine.requests.filter(({ path }) => path.startsWith("/api/me/search"));

describe("the search of the new look", () => {
  it("loses no key of those that waited while the window hung", async () => {
    await openPalette();
    const text = "frost at four ".repeat(20);
    expect(typeAtOnce(screen.getByRole("combobox", { name: "Search" }), text)).toBe(text);
  });

  it("opens and closes with the same keys, and gives the focus back", async () => {
    const user = await openPalette();
    expect(document.activeElement).toBe(screen.getByRole("combobox", { name: "Search" }));
    await user.keyboard("{Control>}k{/Control}");
    expect(screen.queryByRole("dialog")).toBeNull();
    expect(document.activeElement).toBe(screen.getByText("Before"));
    act(() => void window.dispatchEvent(new Event("qor:open-palette")));
    await user.keyboard("{Escape}");
    expect(document.activeElement).toBe(screen.getByText("Before"));
  });

  it("makes way for what a link or notification opens", async () => {
    await openPalette();
    act(() => void openPlace({ kind: "channel", slug: "orders" }));
    expect(screen.queryByRole("dialog")).toBeNull();
  });

  it.each([
    ["user", ["Chat", "Store"]],
    ["admin", ["Dashboard", "My Tasks"]],
  ] as const)("offers the role %s its pages", async (role, first) => {
    const user = await openPalette({ role });
    await user.click(screen.getByRole("button", { name: "Pages" }));
    expect(labels().slice(0, 2)).toEqual(first);
    expect(labels().includes("Guardrails")).toBe(role === "admin");
  });

  it("finds channels, people, agents and messages, a far word before scattered letters", async () => {
    const user = await openPalette();
    await screen.findByText("Ines Haverkamp");
    await user.keyboard("frost");
    await screen.findByText(/No/);
    expect(labels()).toEqual([
      "Frost lab",
      "Far",
      "Five rows of salt",
      "No frost tonight",
      'Search all channels for "frost"',
      'Ask agent about "frost"',
    ]);
    expect(searches()).toHaveLength(1);
    await user.keyboard("{Enter}");
    expect(sessionStorage.getItem("qor:pendingChannel")).toBe("Lab-frost");
    expect(window.location.hash).toBe("#/chat");
    expect(localStorage.getItem("qor:search:recent")).toBe('["frost"]');
  });

  it.each([
    { typed: "lab", before: "Disable Capability Library", opens: "Lab-frost" },
    { typed: "directory", before: "People directory", opens: "directory" },
  ])("opens the channel that $typed means, though $before stands before it", async ({ typed, before, opens }) => {
    const user = await openPalette();
    await screen.findByText("Ines Haverkamp");
    await user.keyboard(typed);
    expect(labels()[0]).toBe(before);
    await user.keyboard("{Enter}");
    expect(sessionStorage.getItem("qor:pendingChannel")).toBe(opens);
  });

  it.each(["Activity", "Threads", "Drafts"])("opens %s, which stands in the sidebar or the rail", async (name) => {
    const user = await openPalette({ role: "admin" });
    await user.keyboard(`${name.toLowerCase()}{Enter}`);
    expect(sessionStorage.getItem(`qor:pending${name}`)).toBe("1");
  });

  it("takes a typed channel as the place to search, and Backspace takes it away without a letter", async () => {
    const user = await openPalette();
    await screen.findByText("Ines Haverkamp");
    const input = screen.getByRole("combobox");
    await user.keyboard("in:#nowhere x");
    expect(input).toHaveProperty("value", "in:#nowhere x");
    await user.clear(input);
    await user.keyboard("in:#lab");
    expect(labels()).toEqual(["Frost lab"]);
    await user.keyboard("-FROST ");
    expect(screen.getByText("Type to search messages in #Frost lab.")).toBeTruthy();
    await user.keyboard("ice");
    expect(labels()).toEqual(["Search messages in #Frost lab", 'Ask agent about "ice"']);
    await user.keyboard("{Backspace}{Home}{Backspace}");
    expect(input).toHaveProperty("value", "ic");
    expect(screen.queryByText("in:#Lab-frost")).toBeNull();
  });

  it("does not ask again an engine that has no message search", async () => {
    search = { status: 404 };
    const user = await openPalette();
    await user.keyboard("frost");
    await screen.findByText("Cross-channel message search is not available yet.");
    await user.keyboard("bite");
    await new Promise((resolve) => setTimeout(resolve, 400));
    expect(searches()).toHaveLength(1);
    expect(labels()).not.toContain('Search all channels for "frostbite"');
  });

  it("says after a failure that the next change tries again, and does so", async () => {
    search = { status: 500 };
    const user = await openPalette();
    await user.keyboard("frost");
    await screen.findByText("Message search failed. Try again.");
    search = { json: { results: [HIT] } };
    await user.keyboard("y");
    expect(await screen.findByText(/No/)).toBeTruthy();
  });

  it("stays open for a message that is gone, until the next key", async () => {
    const user = await openPalette();
    await user.click(screen.getByRole("button", { name: "Messages" }));
    await user.keyboard("frost");
    await screen.findByText(/No/);
    await user.keyboard("{Enter}");
    const notice = await screen.findByText("This message is no longer available.");
    await user.keyboard("y");
    expect(notice.textContent).toBe("Searching messages in all channels...");
  });

  it("looks for no files and no single letters", async () => {
    const user = await openPalette();
    await user.keyboard("x");
    expect(labels()).not.toContain('Search all channels for "x"');
    await user.click(screen.getByRole("button", { name: "Files" }));
    await user.keyboard("yz");
    expect(labels()).toEqual(['Ask agent about "xyz"']);
    expect(screen.getByText("File search is not available yet. Use the Files tab inside a channel.")).toBeTruthy();
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(searches()).toHaveLength(0);
  });

  it("hides what a user has searched for once they are signed out, and keeps it for them", async () => {
    localStorage.setItem("qor:search:recent", '["salaries"]');
    const user = await openPalette();
    expect(labels()[0]).toBe("salaries");
    await user.keyboard("{Escape}");
    clearUserAuth();
    await user.keyboard("{Control>}k{/Control}");
    expect(labels()[0]).toBe("Chat");
    await user.keyboard("store{Enter}");
    expect(localStorage.getItem("qor:search:recent")).toBe('["salaries"]');
  });

  it("leaves Enter to the input method while it builds a word", async () => {
    await openPalette();
    fireEvent.keyDown(screen.getByRole("combobox"), { key: "Enter", keyCode: 229 });
    expect(screen.getByRole("dialog")).toBeTruthy();
  });
});

describe("the search of the classic look", () => {
  it("puts the earliest match first and finds a channel by its hint", async () => {
    const user = await openPalette({ mode: "classic" });
    await screen.findByText("Ines Haverkamp");
    expect(labels()).not.toContain("Later");
    await user.keyboard("people");
    expect(labels()[0]).toBe("People directory");
    await user.clear(screen.getByRole("combobox"));
    await user.keyboard("#ord");
    expect(labels()).toEqual(["orders"]);
    await user.clear(screen.getByRole("combobox"));
    await user.keyboard("#zq");
    expect(screen.getByText("No matches")).toBeTruthy();
  });

  it("switches the library off and on", async () => {
    const user = await openPalette({ mode: "classic" });
    await user.keyboard("disable cap{Enter}");
    expect(localStorage.getItem("qor:flag:capability-library")).toBe("off");
    expect(window.location.hash).toBe("#/files");
    await user.keyboard("{Control>}k{/Control}enable cap{Enter}");
    expect(localStorage.getItem("qor:flag:capability-library")).toBeNull();
    await waitFor(() => expect(window.location.hash).toBe("#/library"));
  });
});
