import type { OkOrError } from "../../shared/bridge";
import { diskTrouble } from "../../shared/disk-trouble";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { bestEffort } from "../best-effort";
import { registerSecret } from "../egress/egress-guard";
import { log } from "../egress/log";
import {
  createSecretStore,
  type ExclusiveSection,
  PROBE,
  type SecretStore,
  type StoreState,
} from "../secrets/secret-store";
import { clearAuth, getAuth, getSetting, setSetting } from "../store/local-store";
import { expiryOf } from "./token-refresh-timing";

export const ADMIN_TOKEN_KEY = "admin_token";
/** Says when the token was cleared, so that an older copy that turns up again stays cleared. */
export const TOMBSTONE_KEY = "admin_token.cleared";
/** The setting of a token that was cleared while its file could not be read or changed: it lies there and is served no more. */
const WITHHELD_KEY = "admin_token_withheld";

export const MIGRATION = {
  NOT_RUN: "not-run",
  MIGRATED: "migrated",
  NO_LEGACY: "no-legacy",
  SKIPPED_UNREACHABLE: "skipped-unreachable",
  LOCKED: "locked",
} as const;
export type MigrationState = (typeof MIGRATION)[keyof typeof MIGRATION];

export interface AdminTokenWiring {
  store: Pick<SecretStore, "prepare" | "status" | "get" | "runExclusive">;
  /** The plain row in which older versions kept the token. */
  legacyRead: () => string | null;
  legacyRemove: () => void;
  registerSecret: (value: string) => void;
}

interface Settlement {
  migration: MigrationState;
  /** Only with "locked". */
  migrationReason: string | null;
}

const NOT_RUN: Settlement = { migration: MIGRATION.NOT_RUN, migrationReason: null };
const lockedBecause = (migrationReason: string): Settlement => ({ migration: MIGRATION.LOCKED, migrationReason });

let settlement = NOT_RUN;
let wiring: AdminTokenWiring | null = null;
let registered = new Set<string>();

/** Starts the module anew; without a wiring it builds its own at its next use. */
export function configure(next: AdminTokenWiring | null = null): void {
  wiring = next;
  settlement = NOT_RUN;
  registered = new Set();
}

function wired(): AdminTokenWiring {
  wiring ??= productionWiring();
  return wiring;
}

function productionWiring(): AdminTokenWiring {
  const { keychain, app } = desktop();
  let count = 0;
  return {
    store: createSecretStore({ keychainService: keychain, dir: app.folder("userData") }),
    legacyRead: () => getAuth(ADMIN_TOKEN_KEY),
    legacyRemove: () => clearAuth(ADMIN_TOKEN_KEY),
    // A label for each value: requests under way may still carry the one before.
    registerSecret: (value) => registerSecret(`admin-token.v${++count}`, value),
  };
}

/** From here on nothing that leaves the host may hold this value. */
function guard(value: string): void {
  if (registered.has(value)) return;
  registered.add(value);
  try {
    wired().registerSecret(value);
  } catch {
    // The guard also refuses whatever is named like an admin credential, registered or not.
  }
}

/** False when the row is still there afterwards. */
function removeLegacyRow(): boolean {
  const { legacyRead, legacyRemove } = wired();
  legacyRemove();
  return !legacyRead();
}

/** Moves the plain row into the encrypted store. The row goes only after the blob was read back from disk. */
function moveLegacyRow(section: ExclusiveSection): Settlement {
  const legacy = wired().legacyRead();
  const noLegacy: Settlement = { migration: MIGRATION.NO_LEGACY, migrationReason: null };
  if (!legacy) return noLegacy;
  if (TOMBSTONE_KEY in section.map) {
    return removeLegacyRow() ? noLegacy : lockedBecause("cleared-token legacy remnant could not be removed");
  }

  section.map[ADMIN_TOKEN_KEY] = legacy;
  section.write();
  if (section.reload()[ADMIN_TOKEN_KEY] !== legacy) {
    return lockedBecause("blob readback mismatch after migration write");
  }
  if (!removeLegacyRow()) {
    return lockedBecause("legacy source could not be deleted after migration (dual copy at rest)");
  }
  return { migration: MIGRATION.MIGRATED, migrationReason: null };
}

async function migrate(): Promise<Settlement> {
  const { store } = wired();
  // Until the data key is unwrapped, every blob counts as locked.
  await store.prepare();
  const { state } = store.status();
  // The row is then the only copy there is.
  if (state === PROBE.UNREACHABLE) return { migration: MIGRATION.SKIPPED_UNREACHABLE, migrationReason: null };
  if (state === PROBE.LOCKED) return lockedBecause("secret store blob is undecryptable");
  return store.runExclusive(moveLegacyRow);
}

/** Runs once, before any page, socket or agent session exists. It never raises: what goes wrong leaves the token locked. */
export async function migrateAtBoot(): Promise<MigrationState> {
  try {
    settlement = await migrate();
  } catch (error) {
    log.error("[admin-token] boot migration failed — failing closed:", messageOf(error));
    settlement = lockedBecause(`unexpected failure: ${messageOf(error)}`);
  }
  try {
    // Its file may be readable and writable again.
    if (isWithheld()) await clearToken();
    await getToken();
  } catch {
    // Read only to have it guarded from the start.
  }
  return settlement.migration;
}

export function assertMigrationSettled(): void {
  if (settlement.migration !== MIGRATION.NOT_RUN) return;
  throw new Error(
    "admin-token boot migration has not run — agent sessions must not start before it " +
      "(call migrateAtBoot in the boot sequence first)",
  );
}

export function getMigrationState(): MigrationState {
  return settlement.migration;
}

/** Never holds the token. */
export function status(): Settlement & { state: StoreState } {
  return { state: custodyState(), ...settlement };
}

function custodyState(): StoreState {
  if (settlement.migration === MIGRATION.LOCKED) return PROBE.LOCKED;
  try {
    return wired().store.status().state;
  } catch {
    return PROBE.LOCKED;
  }
}

const isWithheld = () => getSetting(WITHHELD_KEY) === "1";

/** The store makes its file when it is first read. Where there is no room for one, it holds nothing. */
function nothingOnFullDisk(error: unknown): null {
  if (diskTrouble(error)) return null;
  throw error;
}

/** One that has expired is dropped: it would only keep the user's own rights from being used. */
export async function getToken(): Promise<string | null> {
  const { store, legacyRead } = wired();
  const { state } = status();
  if (state === PROBE.LOCKED || isWithheld()) return null;
  // With an empty environment the store gives the text as it was stored.
  const stored = () => store.get(ADMIN_TOKEN_KEY, {}).catch(nothingOnFullDisk);
  const token = state === PROBE.READY ? await stored() : legacyRead();
  if (!token) return null;
  guard(token);
  if ((expiryOf(token) ?? Number.POSITIVE_INFINITY) > Date.now()) return token;
  await clearToken(token);
  return null;
}

export async function setToken(value: unknown): Promise<OkOrError> {
  if (typeof value !== "string" || !value) return { ok: false, error: "invalid token" };
  const { state } = status();
  if (state !== PROBE.READY) return { ok: false, error: `secure storage ${state}` };
  await wired().store.runExclusive((section) => {
    section.map[ADMIN_TOKEN_KEY] = value;
    delete section.map[TOMBSTONE_KEY];
    section.write();
  });
  if (isWithheld()) setSetting(WITHHELD_KEY, "0");
  guard(value);
  return { ok: true };
}

/** With `only`, a token that has taken its place meanwhile stays. */
export async function clearToken(only?: string): Promise<OkOrError> {
  const clearLegacyRow = () => {
    if (!removeLegacyRow()) throw new Error("the stored copy could not be deleted");
  };
  const { store } = wired();
  try {
    // Asked anew: the key ring may be back.
    const isReady = (await store.prepare()) === PROBE.READY;
    if (isReady) {
      await store.runExclusive((section) => {
        if (only && section.map[ADMIN_TOKEN_KEY] !== only) return;
        delete section.map[ADMIN_TOKEN_KEY];
        section.map[TOMBSTONE_KEY] = new Date().toISOString();
        section.write();
        clearLegacyRow();
      });
    } else {
      clearLegacyRow();
    }
    if (isReady && isWithheld()) setSetting(WITHHELD_KEY, "0");
    if (!isReady && !only) setSetting(WITHHELD_KEY, "1");
    return { ok: true };
  } catch (error) {
    // A full disk takes no changed file. The others' secrets lie in it as well, so it stays, and serves this one no more.
    if (!only) bestEffort(() => setSetting(WITHHELD_KEY, "1"));
    return { ok: false, error: `clear failed: ${messageOf(error)}` };
  }
}
