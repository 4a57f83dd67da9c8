/*
 * Opens a bound folder in a program outside the client. The function from `createHandOff` matches
 * the page's word against the known targets, has `openRoot` check the folder, lets `launchPlan`
 * choose a program without starting it, and passes the result to `startDetached`. A refusal at one
 * step ends the request before the next, so nothing starts for a folder that failed its checks.
 */
import path from "node:path";
import type { CodeAnswer } from "../../shared/bridge";
import type { Bindings } from "./code-workspace-bindings";
import { refuse, type WorkspaceDesk } from "./code-workspace-desk";

const TARGETS = ["vscode", "folder", "terminal"] as const;
type Target = (typeof TARGETS)[number];

const LAUNCH_TIMEOUT_MS = 3_000;

type LaunchPlan = { program: string; args: string[] } | { refused: "unsupported" | "vscode-not-found" };
type PlanDesk = Pick<WorkspaceDesk, "platform" | "env" | "exists">;

const UNSUPPORTED = { refused: "unsupported" } as const;

function windowsPlan(target: Target, root: string, { env, exists }: PlanDesk): LaunchPlan {
  // Explorer splits its command line at commas, and Windows Terminal begins a command of its own after a semicolon.
  if (target === "folder") return root.includes(",") ? UNSUPPORTED : { program: "explorer.exe", args: [root] };
  if (target === "terminal") return root.includes(";") ? UNSUPPORTED : { program: "wt.exe", args: ["-d", root] };
  // Tried in this order. An unset variable leaves an empty entry, which `find` skips.
  const places = [
    env.LOCALAPPDATA && path.win32.join(env.LOCALAPPDATA, "Programs", "Microsoft VS Code", "Code.exe"),
    env.ProgramFiles && path.win32.join(env.ProgramFiles, "Microsoft VS Code", "Code.exe"),
  ];
  const program = places.find((place) => place && exists(place));
  return program ? { program, args: [root] } : { refused: "vscode-not-found" };
}

/** Which program opens the folder. Nothing of it comes from a page but the word for the target. */
export function launchPlan(target: Target, root: string, desk: PlanDesk): LaunchPlan {
  if (desk.platform === "win32") return windowsPlan(target, root, desk);
  if (desk.platform === "darwin") {
    // `open` without `-a` shows the folder itself, hence the empty list.
    const application = { folder: [], terminal: ["-a", "Terminal"], vscode: ["-a", "Visual Studio Code"] }[target];
    return { program: "open", args: [...application, root] };
  }
  // Every platform other than Windows and macOS ends up here.
  if (target === "terminal") return UNSUPPORTED;
  return { program: target === "folder" ? "xdg-open" : "code", args: [root] };
}

/** The program outlives the client; all that matters here is whether it started. */
export function startDetached(program: string, args: string[], spawn: WorkspaceDesk["spawn"]): Promise<CodeAnswer> {
  // Only the first `resolve` counts, so an event arriving after the timeout changes nothing.
  return new Promise((resolve) => {
    const failed = refuse("launch-failed");
    try {
      const child = spawn(program, args, { shell: false, detached: true, stdio: "ignore", windowsHide: false });
      // If neither event comes within 3 seconds, the start counts as successful. `unref` keeps the
      // timer from holding the process open.
      const timer = setTimeout(() => resolve({ ok: true }), LAUNCH_TIMEOUT_MS).unref();
      const settle = (answer: CodeAnswer) => {
        clearTimeout(timer);
        resolve(answer);
      };
      child.once("spawn", () => {
        child.unref();
        settle({ ok: true });
      });
      // Stays attached with `on`, because a later "error" event without a listener would be thrown
      // in this process.
      child.on("error", () => settle(failed));
    } catch {
      resolve(failed);
    }
  });
}

export function createHandOff(desk: WorkspaceDesk, { isEnabled, openRoot }: Bindings) {
  return async (projectId: string, rootId: string, given: unknown): Promise<CodeAnswer> => {
    if (!isEnabled()) return refuse("disabled");
    // Yields the listed constant or undefined, so a value that isn't a string is refused as well.
    const target = TARGETS.find((known) => known === given);
    if (!target) return refuse("bad-request");
    const root = await openRoot(projectId, rootId);
    if (!root.ok) return root;
    const plan = launchPlan(target, root.rootReal, desk);
    return "refused" in plan ? refuse(plan.refused) : startDetached(plan.program, plan.args, desk.spawn);
  };
}
