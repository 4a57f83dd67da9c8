import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { vi } from "vitest";

export interface SystemBrowser {
  /** Given to a client, makes it open its links here. */
  env: Record<string, string>;
  opened(): string[];
  /** Waits for the next address and takes it. */
  next(): Promise<string>;
  forget(): void;
}

/** In the place of the browser that the system opens links with: notes what it is given. */
export function systemBrowser(): SystemBrowser {
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-browser-"));
  const list = join(folder, "opened");
  for (const name of ["xdg-open", "open"]) {
    // A credential that it inherits spoils the address.
    writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$1$ADMIN_TOKEN" >> '${list}'\n`);
    chmodSync(join(folder, name), 0o755);
  }
  let taken = 0;
  const opened = () => (existsSync(list) ? readFileSync(list, "utf8").trimEnd().split("\n") : []);
  return {
    env: { PATH: `${folder}${delimiter}${process.env.PATH}`, ADMIN_TOKEN: "inherited" },
    opened,
    async next() {
      const address = await vi.waitFor(() => {
        const address = opened()[taken];
        if (!address) throw new Error("no address was opened");
        return address;
      });
      taken++;
      return address;
    },
    forget: () => rmSync(folder, { recursive: true, force: true }),
  };
}
