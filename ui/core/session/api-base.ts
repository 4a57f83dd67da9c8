import { ENGINE_PLAIN_URL_GLOBAL, ENGINE_URL_GLOBAL, PRODUCTION_ENGINE_URL } from "@shared/origins";

/** Set by an unpackaged shell only. */
const fromShell: unknown = Reflect.get(globalThis, ENGINE_URL_GLOBAL);

/** The engine's origin, without a slash at its end. */
export const API_BASE = typeof fromShell === "string" && fromShell ? new URL(fromShell).origin : PRODUCTION_ENGINE_URL;

const plain: unknown = Reflect.get(globalThis, ENGINE_PLAIN_URL_GLOBAL);

/** The same for programs that are no part of this client, as people copy it. */
export const API_BASE_FOR_OTHERS = typeof plain === "string" && plain ? new URL(plain).origin : API_BASE;

export const IS_DEVELOPMENT = import.meta.env.DEV || typeof fromShell === "string";
