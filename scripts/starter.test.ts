import { spawn } from "node:child_process";
import { once } from "node:events";
import { fileURLToPath } from "node:url";
import { expect, test, vi } from "vitest";

const script = `import(${JSON.stringify(new URL("starter.mjs", import.meta.url).href)})
  .then(({ whenStarterEnds }) => whenStarterEnds(() => process.exit()))
  .then(() => console.log(process.pid));
setInterval(() => {}, 1000)`;
/** As npm does: a shell that outlives it stands between. */
const starter = `require("node:child_process").spawn("sh", ["-c", '"$0" -e "$1"; true', process.execPath, process.argv[1]], { stdio: "inherit" })`;

test.skipIf(process.platform === "win32")("a script ends with the npm that started it", async () => {
  const npm = spawn(process.execPath, ["-e", starter, script], {
    cwd: fileURLToPath(new URL(".", import.meta.url)),
    env: { ...process.env, npm_lifecycle_event: "start" },
    stdio: ["ignore", "pipe", "inherit"],
  });
  const pid = Number(String((await once(npm.stdout, "data"))[0]));
  expect(process.kill(pid, 0)).toBe(true);
  npm.kill("SIGKILL");
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), { timeout: 20_000 });
});
