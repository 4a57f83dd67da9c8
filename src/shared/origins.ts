/**
 * There is no hosted service yet, so what a build knows by itself lies under the reserved ending ".example". The addresses
 * are written here and nowhere else.
 */
export const PRODUCTION_ENGINE_URL = "https://engine.tamberlyn.example";

/** The maker's own places of two embedded tools. Others can be entered beside them. */
export const PRODUCTION_SKARVEL_URL = "https://skarvel.tamberlyn.example";
export const PRODUCTION_WIKI_URL = "https://wiki.tamberlyn.example";

/** The team's mail, and the domain of all its addresses. */
export const PRODUCTION_MAILBOX_URL = "https://mailbox.tamberlyn.example";
export const PRODUCTION_MAIL_DOMAIN = "tamberlyn.example";

/** Owns a local n8n that was set up for somebody without an address. */
export const PRODUCTION_ADMIN_EMAIL = "admin@tamberlyn.example";

/** The public list of releases, and the folder whose `latest.json` tells installed builds of a newer one. */
export const PRODUCTION_RELEASES_URL = "https://releases.tamberlyn.example/desktop";
export const PRODUCTION_UPDATE_FEED = `${PRODUCTION_RELEASES_URL}/feed`;

/**
 * The name under which an unpackaged shell tells its pages the engine's origin, beside `qor`. Packaged pages have no
 * such constant and use the built-in origin.
 */
export const ENGINE_URL_GLOBAL = "qorEngineUrl";
/** Another text at each start of the program: the browser under it may die and begin anew meanwhile. */
export const LAUNCH_GLOBAL = "qorLaunch";

/**
 * Likewise where programs outside reach an engine on this machine. The client speaks with that by its certificate, so that
 * nobody who takes its port gets a credential; others don't know the certificate.
 */
export const ENGINE_PLAIN_URL_GLOBAL = "qorEnginePlainUrl";
