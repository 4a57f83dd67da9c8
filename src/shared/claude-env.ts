import { type Environment, envKeyMatchesReserved } from "./reserved-env-keys";

/**
 * What a Claude Code child may know of its parent's environment. Parents hold credentials, and the child runs tools that a
 * model steers, so only named variables pass. Whoever adds one decides about security.
 */
const CHILD_ENV_ALLOW = new Set(
  `
  PATH PATHEXT SYSTEMROOT SYSTEMDRIVE WINDIR COMSPEC OS TEMP TMP USERPROFILE HOMEDRIVE HOMEPATH APPDATA LOCALAPPDATA
  PROGRAMDATA ALLUSERSPROFILE PUBLIC PROGRAMFILES PROGRAMFILES(X86) PROGRAMW6432 COMMONPROGRAMFILES
  COMMONPROGRAMFILES(X86) COMMONPROGRAMW6432 USERNAME USERDOMAIN COMPUTERNAME NUMBER_OF_PROCESSORS
  PROCESSOR_ARCHITECTURE PROCESSOR_IDENTIFIER
  HOME USER LOGNAME SHELL TMPDIR XDG_CONFIG_HOME XDG_DATA_HOME XDG_CACHE_HOME XDG_RUNTIME_DIR
  LANG LANGUAGE TERM TZ NO_COLOR FORCE_COLOR
  HTTP_PROXY HTTPS_PROXY NO_PROXY ALL_PROXY NODE_EXTRA_CA_CERTS SSL_CERT_FILE SSL_CERT_DIR
  CLAUDE_CONFIG_DIR
  `
    .trim()
    .split(/\s+/),
);
const CHILD_ENV_ALLOW_PREFIX = ["ANTHROPIC_", "CLAUDE_CODE_", "LC_"];

/** The child's whole environment; names stay as the parent wrote them. */
export function buildClaudeEnv(parentEnv: Environment): Record<string, string> {
  const passes = (name: string) => {
    const upper = name.toUpperCase();
    if (name === "" || name.includes("=") || upper.startsWith("QOR_") || envKeyMatchesReserved(name)) return false;
    return CHILD_ENV_ALLOW.has(upper) || CHILD_ENV_ALLOW_PREFIX.some((prefix) => upper.startsWith(prefix));
  };
  const entries = Object.entries(parentEnv).flatMap(([name, value]) =>
    typeof value === "string" && passes(name) ? [[name, value] as const] : [],
  );
  return Object.fromEntries(entries);
}
