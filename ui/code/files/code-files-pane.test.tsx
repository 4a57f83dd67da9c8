/*
 * Tests the files pane with the real hooks and a fake host. The first test holds back each read
 * and answers it by hand, so that the order of the answers can differ from the order of the
 * clicks. Its steps depend on where the focus was left by the step before. The second test looks
 * at how long text is split into elements.
 */
import type { CodeAnswer, CodeDirEntry, CodeDirListing, CodeFileReadResult } from "@shared/bridge";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { useCodeRoot } from "../folder/use-code-root";
import { CodeFilesPane } from "./code-files-pane";

/**
 * The third name holds U+202E, which turns the direction of what follows: unescaped, it would look
 * like "bexe.png". The test expects the escape to be written out.
 */
const ENTRIES: CodeDirEntry[] = [
  { id: "e1", name: "src", kind: "dir" },
  { id: "e2", name: "a.c", kind: "file" },
  { id: "e3", name: "b\u202egnp.exe", kind: "file" },
];

/**
 * `useCodeRoot` is a hook and needs a component to run in.
 */
function Files() {
  return <CodeFilesPane projectId="prj" root={useCodeRoot("prj", true)} />;
}

it("shows the file that was opened last, and lists a folder once", async () => {
  // Holds, for each entry id, the function that ends its pending read: a text resolves it, null
  // rejects it.
  const reads = new Map<string, (text: string | null) => void>();
  // Only the top folder can be listed, and its list is marked as cut short. Any entry id is
  // denied.
  const codeFsList = vi.fn(
    async (_project: string, _root: string, entryId?: string | null): Promise<CodeAnswer<CodeDirListing>> =>
      entryId ? { ok: false, code: "denied" } : { ok: true, entries: ENTRIES, truncated: true },
  );
  installFakeHost({
    codeRootList: async () => ({ ok: true, roots: [{ rootId: "root", label: "offsets" }] }),
    codeFsList,
    codeFsRead: (_project, _root, id) =>
      new Promise<{ ok: true } & CodeFileReadResult>((resolve, reject) =>
        reads.set(id, (text) =>
          text === null ? reject(new Error("secret")) : resolve({ ok: true, kind: "text", name: id, size: 1536, text }),
        ),
      ),
  });
  const user = userEvent.setup();
  render(<Files />);
  await user.click(await screen.findByRole("treeitem", { name: "a.c" }));
  expect(screen.getByRole("treeitem", { name: "b\\u202egnp.exe" })).toBeTruthy();
  // Down moves from a.c to the third entry and Enter opens it, while the read of a.c is still
  // pending.
  await user.keyboard("{ArrowDown}{Enter}");
  // The file opened last is answered first. The late answer for a.c on the next line must not
  // replace it.
  await act(async () => reads.get("e3")?.("int b;"));
  await act(async () => reads.get("e2")?.("int a;"));
  expect(screen.getByText("int b;")).toBeTruthy();
  // 1536 bytes are 1.5 times 1024.
  expect(screen.getByText(/1\.5 KB/)).toBeTruthy();
  expect(screen.getByText("Showing the first entries only.")).toBeTruthy();

  // The focus is still on the third entry, so this reads it a second time, and this read is
  // rejected.
  await user.keyboard("{Enter}");
  await act(async () => reads.get("e3")?.(null));
  expect(screen.getByText("Something went wrong reading the folder.")).toBeTruthy();

  // Home goes to src, and Right opens it, which is the listing that gets denied.
  await user.keyboard("{Home}{ArrowRight}");
  expect(await screen.findByText("That item is hidden because it may hold secrets.")).toBeTruthy();
  // Closing and opening src again must use the record that is there. The two calls are the top
  // folder and the first opening of src.
  await user.keyboard("{ArrowLeft}{ArrowRight}");
  expect(codeFsList).toHaveBeenCalledTimes(2);
});

// Both texts are a single line. The first has 110,000 characters and is expected in one piece; the
// second has 100,000 and is expected in 100 parts.
it.each([
  ["leaves the lines of code as they are", "int a = 1; ".repeat(10_000), 1],
  ["lays a line that would hold up the window out bit by bit", "אa".repeat(50_000), 100],
])("%s", async (_, text, parts) => {
  installFakeHost({
    codeRootList: async () => ({ ok: true, roots: [{ rootId: "root", label: "offsets" }] }),
    codeFsList: async () => ({ ok: true, entries: ENTRIES, truncated: false }),
    codeFsRead: async () => ({ ok: true, kind: "text", name: "a.c", size: 1, text }),
  });
  const { container } = render(<Files />);
  await userEvent.click(await screen.findByRole("treeitem", { name: "a.c" }));
  const source = await waitFor(() => {
    const shown = container.querySelector("pre");
    if (!shown) throw new Error("nothing is shown");
    return shown;
  });
  // However the text is split, put together it has to be unchanged.
  expect(source.textContent).toBe(text);
  // Text that is not split has no such elements, and the 0 then counts as one part.
  expect(source.querySelectorAll(".written-part").length || 1).toBe(parts);
});
