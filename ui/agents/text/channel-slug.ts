const COLOUR_CODE = /^(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/;

/** Whether "#name" means a channel. Without a list of channels, numbers and colour codes do not. */
export function looksLikeChannelSlug(name: string, known?: ReadonlySet<string>): boolean {
  if (known?.size) return known.has(name);
  return name.length >= 2 && !/^\d+$/.test(name) && !COLOUR_CODE.test(name);
}
