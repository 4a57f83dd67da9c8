// `npm test`: types, lint, unit tests, build, end-to-end tests. The last line counts what passed and what failed.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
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

/** Runs test files and tells how each of them ended. */
async function runTests(projects, files = []) {
  const report = join(reports, "run.json");
  rmSync(report, { force: true });
  const code = await new Promise((resolve) => {
    const args = [
      "run",
      ...projects.flatMap((p) => ["--project", p]),
      ...files,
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
  try {
    const { testResults } = JSON.parse(readFileSync(report, "utf8"));
    const ended = testResults.map(({ name, status, assertionResults }) => {
      const having = (wanted) => assertionResults.filter((test) => test.status === wanted).length;
      // A file that does not load fails without a failed test.
      return { name, passed: having("passed"), failed: having("failed") || (status === "failed" ? 1 : 0) };
    });
    return code === 0 || ended.some(({ failed }) => failed) ? ended : [...ended, failedRun];
  } catch {
    return [failedRun];
  }
}

/** A run that ended before its first test, or for a reason that is no test's. */
const failedRun = { name: "", passed: 0, failed: 1 };

async function tests(...projects) {
  for (const { passed, failed } of await runTests(projects)) count(passed, failed);
}

/**
 * A journey depends on a browser, sockets and clocks, so the files of one or two that fail run once more, alone. What
 * fails twice is a fault; what passes then is named, so that somebody looks at it.
 */
async function journeys() {
  const ended = await runTests(["e2e"]);
  const unsure = ended.filter(({ name, failed }) => name && failed);
  const again = unsure.length > 0 && unsure.length <= 2;
  for (const one of ended) if (!again || !unsure.includes(one)) count(one.passed, one.failed);
  if (!again) return;
  const second = await runTests(
    ["e2e"],
    unsure.map(({ name }) => name),
  );
  for (const { name, passed, failed } of second) {
    count(passed, failed);
    if (!failed) console.log(`! ${relative(root, name)} failed at first and passed when it ran again, alone`);
  }
}

function count(passed, failed) {
  sum.passed += passed;
  sum.failed += failed;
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
await journeys();
rmSync(reports, { recursive: true, force: true });
console.log(`${sum.passed} passed, ${sum.failed} failed`);
process.exit(sum.failed ? 1 : 0);
