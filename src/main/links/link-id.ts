/**
 * The id of a `qor://<kind>/<id>` link, with or without a slash, a query or a fragment behind it. Null for anything else.
 * Nothing is percent-decoded: the ids end up in the engine's paths, so only its own shapes pass.
 */
export function readLinkId(url: unknown, kind: string, shape: RegExp): string | null {
  const prefix = `qor://${kind}/`;
  if (typeof url !== "string" || !url.startsWith(prefix)) return null;
  const id = /^([^/?#]+)\/?(?:[?#].*)?$/.exec(url.slice(prefix.length))?.[1];
  return id !== undefined && shape.test(id) ? id : null;
}
