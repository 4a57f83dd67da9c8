// `npm test`: types, lint, unit tests, build, end-to-end tests. The last line counts what passed and what failed.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildAll } from "./build.mjs";
import { ensureBrowser, ensurePackages, root } from "./setup.mjs";

await ensurePackages();
const reports = mkdtempSync(join(tmpdir(), "tamberlyn-test-"));
const sum = { passed: 0, failed: 0 };
const bin = (name) => join(root, "node_modules", ".bin", process.platform === "win32" ? `${name}.cmd` : name);

function capture(command, args) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd: root, shell: process.platform === "win32" });
    let output = "";
    child.stdout.on("data", (chunk) => (output += chunk));
    child.stderr.on("data", (chunk) => (output += chunk));
    child.on("error", (error) => resolve({ code: 1, output: String(error) }));
    child.on("exit", (code) => resolve({ code: code ?? 1, output }));
  });
}

/** A check that either passes or fails as one; its output is shown when it fails. */
async function check(name, command, args) {
  const started = Date.now();
  const { code, output } = await capture(command, args);
  const ok = code === 0;
  sum[ok ? "passed" : "failed"]++;
  console.log(`${ok ? "✓" : "✗"} ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`);
  if (!ok) console.log(output.slice(-20_000));
  return ok;
}

async function tests(...projects) {
  const report = join(reports, `${projects.join("-")}.json`);
  const code = await new Promise((resolve) => {
    const args = [
      "run",
      ...projects.flatMap((p) => ["--project", p]),
      "--silent=passed-only",
      "--reporter=dot",
      "--reporter=json",
      `--outputFile.json=${report}`,
    ];
    spawn(bin("vitest"), args, { cwd: root, stdio: "inherit", shell: process.platform === "win32" }).on(
      "exit",
      resolve,
    );
  });
  let result = { numPassedTests: 0, numFailedTests: 0 };
  try {
    result = JSON.parse(readFileSync(report, "utf8"));
  } catch {
    // No report: the run ended before its first test, which the exit code tells.
  }
  sum.passed += result.numPassedTests;
  // A file that does not load fails without a failed test.
  sum.failed += result.numFailedTests || (code === 0 ? 0 : 1);
}

await Promise.all([
  check("types of host, harness and engine", bin("tsc"), ["-p", "tsconfig.json"]),
  check("types of the pages", bin("tsc"), ["-p", "tsconfig.ui.json"]),
  check("types of the end-to-end tests", bin("tsc"), ["-p", "tsconfig.e2e.json"]),
  check("lint and format", bin("biome"), ["check", "--error-on-warnings", "."]),
  check("who may import what", process.execPath, ["scripts/boundaries.mjs"]),
]);
await buildAll();
process.env.QOR_BROWSER = await ensureBrowser();
await tests("node", "pages");
await tests("e2e");
rmSync(reports, { recursive: true, force: true });
console.log(`${sum.passed} passed, ${sum.failed} failed`);
process.exit(sum.failed ? 1 : 0);
