import { parseArgs } from "node:util";
import { diskTrouble } from "../src/shared/disk-trouble";
import { messageOf } from "../src/shared/message-of";
import { DamagedSecrets } from "./core/secrets";
import { DamagedDatabase, NewerDatabase } from "./core/store";
import { type RunningEngine, startEngine } from "./index";
import { USUAL_TOOL_PORTS } from "./outside/outside-tools";

const usage = "Usage: engine --data FOLDER [--port N] [--https-port N]";
/** The same at each start, so that a client finds a restarted engine again. */
const usualPorts = { http: 7410, https: 7411 };

const codeOf = (error: unknown): string =>
  error instanceof Error && "code" in error && typeof error.code === "string" ? error.code : "";

/** Why the engine could not start, and what to do about it. */
function explain(error: unknown, folder: string): string {
  const code = codeOf(error);
  if (code === "EADDRINUSE")
    return "This port is in use. Stop the program that listens there, or choose another with --port.";
  const trouble = diskTrouble(error);
  if (trouble === "full") return `The disk is full. Make room for ${folder} and start again.`;
  if (code === "SQLITE_BUSY")
    return `Another engine is working in ${folder}. Stop it, or choose another folder with --data.`;
  if (trouble) return `The engine may not write in ${folder}. Choose another folder with --data.`;
  if (code === "EEXIST" || code === "ENOTDIR") return `${folder} is not a folder. Choose another one with --data.`;
  if (error instanceof DamagedSecrets)
    return `secrets.json in ${folder} is damaged. Bring back a copy of it, or move the folder away to start with a new sample workspace.`;
  if (error instanceof DamagedDatabase || code.startsWith("SQLITE_CORRUPT") || code === "SQLITE_NOTADB")
    return `The engine's database in ${folder} is damaged. Move the folder away to start with a new sample workspace.`;
  if (error instanceof NewerDatabase)
    return `The database in ${folder} comes from a newer engine. Choose another folder with --data.`;
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}

class Misuse extends Error {}

function readArguments() {
  const options = { data: { type: "string" }, port: { type: "string" }, "https-port": { type: "string" } } as const;
  const read = () => {
    try {
      return parseArgs({ options }).values;
    } catch (error) {
      throw new Misuse(messageOf(error));
    }
  };
  const port = (text: string | undefined) => {
    if (text !== undefined && (!/^\d{1,5}$/.test(text) || Number(text) > 65_535))
      throw new Misuse(`${text} is no port.`);
    return text === undefined ? undefined : Number(text);
  };
  const values = read();
  if (!values.data) throw new Misuse("Say with --data where the engine keeps its data.");
  return { dataDir: values.data, port: port(values.port), httpsPort: port(values["https-port"]) };
}

const listOf = (text = "") => text.split(/[\s,]+/).filter(Boolean);

/** What only the person at this machine can allow; `docs/` tells what it is for. */
const settings = {
  letThrough: listOf(process.env.QOR_ENGINE_LET_THROUGH),
  externalAgents: {
    routineHosts: listOf(process.env.QOR_ENGINE_ROUTINE_HOSTS),
    publicUrl: process.env.QOR_ENGINE_PUBLIC_URL,
  },
};

async function start(wanted: ReturnType<typeof readArguments>): Promise<RunningEngine> {
  const { port = usualPorts.http, httpsPort = usualPorts.https, dataDir } = wanted;
  try {
    return await startEngine({ dataDir, port, httpsPort, tools: USUAL_TOOL_PORTS, ...settings });
  } catch (error) {
    // Ports that nobody asked for are no reason to fail.
    if (codeOf(error) !== "EADDRINUSE" || wanted.port !== undefined || wanted.httpsPort !== undefined) throw error;
    return startEngine({ dataDir, tools: USUAL_TOOL_PORTS, ...settings });
  }
}

function endWithProcess(engine: RunningEngine): void {
  let isEnding = false;
  const end = async () => {
    if (isEnding) return;
    isEnding = true;
    await engine.close();
    process.exit();
  };
  process.on("SIGINT", end);
  process.on("SIGTERM", end);
  // Whoever started this program is gone.
  process.on("disconnect", end);
  if (process.connected === false) void end();
}

// Node.js would open its debugger for this signal, and that to everybody on the computer.
process.on("SIGUSR1", () => {});

let folder = "";
try {
  const wanted = readArguments();
  folder = wanted.dataDir;
  const engine = await start(wanted);
  // On a full disk, say, a timer's work fails. Its next turn may not, and all that people and agents do goes on.
  for (const event of ["unhandledRejection", "uncaughtException"])
    process.on(event, (reason) => console.error("What went on in the background failed:", reason));
  endWithProcess(engine);
  if (process.connected) process.send?.({ url: engine.url, httpsUrl: engine.httpsUrl });
} catch (error) {
  console.error(error instanceof Misuse ? `${error.message}\n${usage}` : explain(error, folder));
  process.exitCode = 1;
  process.disconnect?.();
}
