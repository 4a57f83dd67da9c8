import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

/** What a client needs in its environment to work with the stand-in, which keeps what it remembers in `folder`. */
export function standInEnvironment(folder) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // The client only looks whether there is one.
  writeFileSync(join(folder, ".credentials.json"), "{}");
  return {
    QOR_CLAUDE_BIN: fileURLToPath(new URL("claude", import.meta.url)),
    CLAUDE_CONFIG_DIR: folder,
    QOR_CODE_WORKSPACE: "1",
  };
}
