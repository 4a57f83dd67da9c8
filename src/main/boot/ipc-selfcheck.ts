import { REQUEST_CHANNELS } from "../../shared/bridge-requests";
import { desktop } from "../../shell";
import { log } from "../egress/log";

/** Every channel on which a page can ask the host for something, in the order in which missing ones are reported. */
export const EXPECTED_INVOKE_CHANNELS: readonly string[] = [...REQUEST_CHANNELS.values()];

/** Null when the registry cannot list its channels. */
export function registeredInvokeChannels(): Set<string> | null {
  try {
    return new Set(desktop().requests.channels());
  } catch {
    return null;
  }
}

/**
 * A bridge member without a handler would only fail when somebody first uses it. A development build stops here instead;
 * an installed one starts all the same.
 */
export function runIpcSelfCheck(): void {
  const registered = registeredInvokeChannels();
  if (!registered) {
    log.warn("[qor-desktop] IPC self-check skipped: the handler registry is unavailable");
    return;
  }
  const missing = EXPECTED_INVOKE_CHANNELS.filter((channel) => !registered.has(channel));
  if (missing.length === 0) {
    log.info(`[qor-desktop] IPC self-check OK — ${EXPECTED_INVOKE_CHANNELS.length} invoke channels all have handlers`);
    return;
  }
  const report = `[qor-desktop] IPC self-check FAILED — ${missing.length} bridge request channel(s) without a registered host handler: ${missing.join(", ")}`;
  log.error(report);
  if (!desktop().app.isPackaged) throw new Error(report);
}
