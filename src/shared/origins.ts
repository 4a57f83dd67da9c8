/**
 * There is no hosted service yet, so the built-in origin lies under the reserved ending ".example". It is written here
 * and nowhere else.
 */
export const PRODUCTION_ENGINE_URL = "https://engine.tamberlyn.example";

/**
 * The name under which an unpackaged shell tells its pages the engine's origin, beside `qor`. Packaged pages have no
 * such constant and use the built-in origin.
 */
export const ENGINE_URL_GLOBAL = "qorEngineUrl";
