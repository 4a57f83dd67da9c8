import { startEngine } from "../engine/index";
import type { ExtraWorkspace } from "../engine/sample/test-workspace";

export interface StormEngineSettings {
  dataDir: string;
  port: number;
  extra: ExtraWorkspace;
}

/** The engine as a process of its own, so that it can be killed. */
const settings: StormEngineSettings = JSON.parse(process.argv[2] ?? "");
await startEngine({ ...settings, isEmpty: true, quiet: true });
process.send?.("ready");
