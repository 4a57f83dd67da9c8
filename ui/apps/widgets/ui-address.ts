const UI_ADDRESS = /^ui:\/\/([a-z0-9]+(?:[._-][a-z0-9]+)*)(\/[^?#\s]*)?$/i;

/** The one way to write the address of an app's screen, or null when it is none. */
export function canonicalUiAddress(address: unknown): string | null {
  const [, host, path = ""] = (typeof address === "string" && UI_ADDRESS.exec(address)) || [];
  return host ? `ui://${host.toLowerCase()}${path}` : null;
}
