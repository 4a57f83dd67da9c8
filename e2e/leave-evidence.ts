/*
 * After a failed test, writes the log of every client still in `running` and a screenshot of its
 * page, numbered from 1, into one folder.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach } from "vitest";
import { running } from "./client";

const folder = fileURLToPath(new URL("../.tamberlyn/failed", import.meta.url));

/** A failed test leaves what its windows showed and what their hosts wrote. */
afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return;
  mkdirSync(folder, { recursive: true });
  for (const [index, client] of [...running].entries()) {
    const file = join(folder, `${task.name.replace(/[^a-z0-9]+/gi, "-").slice(0, 80)}-${index + 1}`);
    writeFileSync(`${file}.log`, client.log());
    // A page that can't be captured is passed over, so the remaining clients still leave theirs.
    await client.page.screenshot({ path: `${file}.png` }).catch(() => undefined);
    console.log(`What the window showed: ${file}.png, and its host's log beside it`);
  }
});
