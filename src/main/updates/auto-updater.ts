/*
 * Leads the update client from the first check to the install and keeps one state, which is pushed
 * to the windows at each change. The client's events set that state and raise the notices.
 * Downloads asked for by a page, a notice or the menu all pass through downloadUpdate, which tells
 * the gate before the client starts. A finished download is offered for install only after the
 * gate's verdict, and the install itself goes through the gate once more.
 */
import { basename } from "node:path";
import type { UpdaterState } from "../../shared/bridge";
import { desktop, type HandlerRegistry, type UpdateDescriptor } from "../../shell";
import { bestEffort } from "../best-effort";
import { endsAtQuit } from "../boot/lifetimes";
import { failureSentence } from "../egress/failure-sentence";
import { log } from "../egress/log";
import { answerPages, take } from "../ipc-handlers/answer-pages";
import { assetPath } from "../store/app-settings";
import { focusMainWindow } from "../windows/main-app-window";
import { pushToWindows } from "../windows/push-to-windows";
import { createInstallGate, type InstallGate } from "./update-install-gate";
import { descriptorPublishesSha256, expectedSha256FromDescriptor, verifyDownloadedArtifact } from "./update-integrity";

const FIRST_CHECK_MS = 10_000;
const CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;

const IDLE: UpdaterState = { status: "idle", version: null, progress: null, error: null };

let state = IDLE;
let gate: InstallGate | null = null;

/**
 * Wraps the update client's install and follows the client from the first use on: the menu offers a check before the
 * scheduled ones begin, and a download that nobody follows would end unseen and unverified.
 */
function installGate(): InstallGate {
  if (gate) return gate;
  gate = createInstallGate({
    updater: desktop().updates,
    verify: verifyDownloadedArtifact,
    // The feed lists its files by name, so the digest is looked up by the last part of the path: a
    // download at /tmp/setup.exe is sought as setup.exe.
    expectedFor: (info, filePath) => expectedSha256FromDescriptor(info, basename(filePath)),
    publishesSha256: descriptorPublishesSha256,
    log,
    onRefused: reportRefusedInstall,
  });
  // The gate is already assigned here, so listeners that call installGate() get this one, and the
  // client is neither wrapped nor followed twice.
  gate.wrapInstall();
  followUpdates();
  return gate;
}

/**
 * Hands out a copy. At the start the state is the IDLE object itself, and a caller who changed it
 * would change what each later state is built from.
 */
export const getState = (): UpdaterState => ({ ...state });

/**
 * Builds on IDLE and not on the state before, so whatever is left out becomes null and no old
 * error or progress lingers. A caller who wants to keep the version has to pass it again.
 */
function setState(next: Partial<UpdaterState>): void {
  state = { ...IDLE, ...next };
  pushToWindows("updater-state", getState());
}

function notify(title: string, body: string, onClick?: () => void): void {
  bestEffort(() => desktop().notify({ title, body, icon: assetPath("icon.png"), onClick }));
}

function followUpdates(): void {
  const { updates } = desktop();
  updates.autoDownload = false;
  // The client takes note of this only when a download ends, so it is never switched off: the gate refuses instead.
  updates.autoInstallOnAppQuit = true;

  updates.on("checking-for-update", () => setState({ status: "checking" }));
  updates.on("update-not-available", () => setState({ status: "not-available" }));
  updates.on("update-available", ({ version }) => {
    setState({ status: "available", version });
    notify("Update Available", `Tamberlyn ${version} is available — click to download.`, () => {
      bestEffort(focusMainWindow);
      downloadUpdate();
    });
  });
  updates.on("download-progress", ({ percent, transferred, total, bytesPerSecond }) => {
    // The event carries no version, so the one from "update-available" is handed on. The
    // percentage is rounded for the pages: 41.7 becomes 42.
    const progress = { percent: Math.round(percent), transferred, total, speed: bytesPerSecond };
    setState({ status: "downloading", version: state.version, progress });
  });
  updates.on("update-downloaded", (info) => {
    // The handler is asynchronous and the emitter does not wait for it; without this catch a
    // failure would be an unhandled rejection and the pages would not learn of it.
    handleUpdateDownloaded(info).catch((error) => {
      log.error("[auto-updater] integrity check crashed unexpectedly:", error);
      setState({ status: "error", error: "integrity check crashed" });
    });
  });
  updates.on("error", (error) => {
    // Gives a download that was verified earlier its permission back. Failed checks arrive here
    // too, so the gate can be told of a failure while no download runs.
    installGate().onDownloadFailed();
    const message = failureSentence(error);
    setState({ status: "error", error: message });
    notify("Update failed", message.slice(0, 180));
  });
}

export function initAutoUpdater(): void {
  installGate();
  // A check says that there is an update, which would take the place of how far its download is.
  const check = () => {
    if (state.status !== "downloading") checkForUpdates();
  };
  // Both timers start now, so the checks come at 10 seconds, 4 hours, 8 hours and so on, not 4
  // hours after the first.
  const timers = [setTimeout(check, FIRST_CHECK_MS), setInterval(check, CHECK_INTERVAL_MS)];
  endsAtQuit("timers", "update checks", () => timers.forEach(clearTimeout));
}

/** A failed check arrives as the client's error event. */
function checkForUpdates(): void {
  bestEffort(() =>
    desktop()
      .updates.checkForUpdates()
      .catch(() => {}),
  );
}

/** The only place that starts a download: it may overwrite the installer that was verified. */
export function downloadUpdate(): void {
  // Must come before the client starts: from its first byte on, the file may no longer be the one
  // that was verified.
  installGate().onDownloadStarting();
  desktop()
    .updates.downloadUpdate()
    .catch(() => installGate().onDownloadFailed());
}

async function handleUpdateDownloaded(info: UpdateDescriptor): Promise<void> {
  const { version } = info;
  const verdict = await installGate().onDownloaded(info);
  // A newer download has begun while this one was hashed. The state now tells of that one and must
  // not be overwritten.
  if (verdict.stale) return;
  if (!verdict.ok) {
    setState({ status: "error", error: verdict.reason });
    log.error("[auto-updater] refusing install — sha256 integrity check failed:", verdict.reason);
    notifyBlocked();
    return;
  }
  // A skipped check is still a positive verdict: the feed published no digest to compare with, so
  // the update is offered and the log says why.
  if (verdict.skipped) log.warn("[auto-updater] independent sha256 check skipped:", verdict.reason);
  else log.info("[auto-updater] independent sha256 verified for downloaded update artifact");
  setState({ status: "downloaded", version });
  notify("Update Ready", `Tamberlyn ${version} downloaded — click to restart & install.`, installUpdate);
}

function installUpdate(): void {
  // Asks only whether the permission stands for the current path. A file overwritten since its
  // verdict passes here and is stopped by the wrapped install, which hashes it again.
  if (!installGate().canInstall()) {
    log.error("[auto-updater] refusing installUpdate(): artifact integrity not verified");
    reportRefusedInstall();
    return;
  }
  desktop().updates.quitAndInstall(false, true);
}

/**
 * Reached from installUpdate and, as the gate's onRefused, from an install that the client starts
 * by itself at quit. It keeps the version, so the pages can tell which update was refused.
 */
function reportRefusedInstall(): void {
  const error = "update integrity not verified — refusing to install";
  setState({ status: "error", version: state.version, error });
  notifyBlocked();
}

/** The pages show nothing of an update that failed. */
function notifyBlocked(): void {
  notify("Update blocked", "Integrity check failed — update was not installed.");
}

export function setupUpdaterIpc(registry: HandlerRegistry): void {
  // Makes sure that the client is followed before a page can ask, whether or not initAutoUpdater
  // has run by then.
  installGate();
  const answer = answerPages(registry);
  answer("getAppVersion", () => desktop().app.version);
  answer("updaterState", getState);
  answer("updaterCheck", take(checkForUpdates));
  answer("updaterDownload", take(downloadUpdate));
  answer("updaterInstall", take(installUpdate));
}
