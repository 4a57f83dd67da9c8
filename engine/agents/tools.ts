import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import { appTools } from "../apps/app-tools";
import { cloudBrowserTools } from "../cloud-browser/cloud-browser-tools";
import type { Engine } from "../engine";
import type { Phase } from "../runs/run";
import type { ToolOutcome } from "./agent-mind";
import type { Origin } from "./live-run";
import { teamNoteTools } from "./team-notes";
import { workTools } from "./work-tools";

/** The run that calls a tool. */
export type Caller = Origin & { traceId: string };

/** A tool of the sample workspace. It works on made-up stations and growers, so it can always run. */
export interface Tool {
  /** What it may do, in the words of the approval card. */
  scope: "read-only" | "write" | "destructive" | "external";
  /** Whether its effect leaves this computer. */
  location: "external" | "local";
  needsApproval: boolean;
  /** How long it takes, in milliseconds. */
  takes: number;
  /** What a run does while the tool works; reading is research and the rest is editing, unless it says so. */
  phase?: Phase;
  call?: { method: string; endpoint_template: string };
  /** One sentence for the person who decides. */
  describe?(args: Record<string, unknown>): string;
  run(args: Record<string, unknown>, caller: Caller, engine: Engine): unknown;
}

const read = { scope: "read-only", location: "local", needsApproval: false, takes: 1500 } as const;

export const tools: Record<string, Tool> = {
  compare_neighbours: { ...read, takes: 2600, run: () => ({ compared: 38, too_warm: 11, mean_offset: 1.9 }) },
  read_offset_table: {
    ...read,
    run: (args) => ({ version: args.version ?? 7, read_after_boot_s: 3, sensor_warm_s: 40 }),
  },
  read_station: {
    ...read,
    run: ({ station }) => ({ station, temperature: 3.4, in_the_row: 3.5, battery_v: 3.9, firmware: "4.2.2" }),
  },
  forecast_grid: {
    ...read,
    run: () => ({ "22:00": 3.4, "00:00": 1.9, "02:00": 0.6, "04:00": -1.2, "06:00": -0.7 }),
  },
  query_growers: { ...read, run: () => ({ growers: 14, without_email: 2 }) },
  web_fetch: {
    ...read,
    phase: "browser",
    run: () => "22:00   3.4 °C   clear\n00:00   1.9 °C   clear\n02:00   0.6 °C   clear\n04:00  -1.2 °C   clear\n",
  },
  find_prices: { ...read, run: () => ({ "Feldmann & Lohse": 18.7, "Brennecke Feinblech": 21.4 }) },
  run_tests: { ...read, takes: 3000, phase: "testing", run: () => ({ passed: 212, failed: 0 }) },
  weather_archive: {
    ...read,
    run: () => ({
      connection_required: true,
      action: "connect",
      provider: "weather-archive",
      provider_name: "Weather Archive",
    }),
  },
  old_forecast: {
    ...read,
    run() {
      throw new Error("400 Unknown parameter: days");
    },
  },
  send_sms: {
    scope: "external",
    location: "external",
    needsApproval: true,
    takes: 2000,
    call: { method: "POST", endpoint_template: "/v1/messages" },
    describe: ({ recipients = "all", text }) => `Text ${recipients} growers: “${text}”`,
    run: ({ recipients = "all" }) => ({ sent: recipients, failed: 0 }),
  },
  create_purchase_order: {
    scope: "write",
    location: "external",
    needsApproval: true,
    takes: 1200,
    call: { method: "POST", endpoint_template: "/orders" },
    describe: ({ quantity, item, supplier, total }) => `Order ${quantity} ${item} from ${supplier} for ${total}.`,
    run: () => ({ order: "PO-2231", delivery: "next week" }),
  },
  deploy_firmware: {
    scope: "destructive",
    location: "external",
    needsApproval: true,
    takes: 3000,
    call: { method: "POST", endpoint_template: "/stations/{id}/firmware" },
    describe: ({ version, stations }) =>
      `Install firmware ${version} on ${stations} stations, three at a time, from 22:00.`,
    run: ({ stations }) => ({ planned: stations, first: "14 Kellerweg" }),
  },
  Bash: {
    scope: "write",
    location: "local",
    needsApproval: true,
    takes: 0,
    describe: ({ command }) => `Run \`${command}\` on this computer.`,
    run: () => ({ allowed: true }),
  },
  ...workTools,
  ...teamNoteTools,
  ...appTools,
  ...cloudBrowserTools,
};

/** What is used by a call, and so what a lasting leave is for: of a connected server the very tool, not the way to it. */
export const usedBy = (toolName: string, { server, tool }: Record<string, unknown>): string =>
  toolName === "invoke_mcp_tool" ? [server, tool].map((name) => encodeURIComponent(String(name))).join("/") : toolName;

export const isReading = (name: string): boolean => tools[name]?.scope === "read-only";

export const phaseOf = (name: string): Phase => tools[name]?.phase ?? (isReading(name) ? "researching" : "editing");

/** What agents change for somebody has a limit like that person's own changes: this is its name. */
export const workerFor = (personId: string): string => `agents of ${personId}`;

export const tooMuchAtOnce: ToolOutcome = {
  approved: true,
  result: "That was a lot at once. Try again in a moment.",
  isError: true,
};

/** Runs a tool that may run; it takes its time. */
export async function runTool(
  engine: Engine,
  name: string,
  args: Record<string, unknown>,
  caller: Caller,
): Promise<ToolOutcome> {
  const tool = tools[name];
  if (!tool) return { approved: true, result: `There is no tool ${name}.`, isError: true };
  const time = tool.takes / engine.speed;
  if (time >= 1) await sleep(time, undefined, { signal: engine.closing });
  await engine.line.next(caller.startedBy ?? "");
  engine.closing.throwIfAborted();
  const worker = workerFor(caller.startedBy ?? caller.agent.id);
  const isChange = !isReading(name);
  if (isChange && engine.changes.waitOf(worker)) return tooMuchAtOnce;
  if (isChange) engine.changes.take(worker);
  try {
    return { approved: true, result: await tool.run(args, caller, engine), isError: false };
  } catch (error) {
    return { approved: true, result: messageOf(error), isError: true };
  }
}
