import { spawn } from "node:child_process";
import { childEnvironment } from "./child-environment";

function opener(url: string): [program: string, args: string[]] {
  if (process.platform === "win32") return ["rundll32.exe", ["url.dll,FileProtocolHandler", url]];
  return [process.platform === "darwin" ? "open" : "xdg-open", [url]];
}

/** An opener that still runs after this time has become the browser itself. */
const STILL_RUNNING_MS = 3_000;

/** Hands an address to the program that the system opens it with. Which addresses may go there is the host's decision. */
export function openExternal(address: string): Promise<void> {
  // As the standard writes it an address begins with its scheme, so it can never be read as an option.
  const url = new URL(address).href;
  const [program, args] = opener(url);
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { env: childEnvironment(), stdio: "ignore", detached: true, windowsHide: true });
    const timer = setTimeout(resolve, STILL_RUNNING_MS);
    const end = (code: number | null) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error("The system has no program that opens this address."));
    };
    child.on("error", () => end(null));
    child.on("exit", end);
    child.unref();
  });
}
