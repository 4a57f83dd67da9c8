import { ENGINE_URL_GLOBAL, PRODUCTION_ENGINE_URL } from "@shared/origins";

/** Set by an unpackaged shell only. */
const fromShell: unknown = Reflect.get(globalThis, ENGINE_URL_GLOBAL);

/** The engine's origin, without a slash at its end. */
export const API_BASE = typeof fromShell === "string" && fromShell ? new URL(fromShell).origin : PRODUCTION_ENGINE_URL;

export const IS_DEVELOPMENT = import.meta.env.DEV || typeof fromShell === "string";
