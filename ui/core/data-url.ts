/** What a data URL in base64 holds, or no more than so many bytes from its beginning: a multiple of three. */
export function bytesOfDataUrl(dataUrl: string, most = Number.POSITIVE_INFINITY): Uint8Array<ArrayBuffer> {
  const start = dataUrl.indexOf(",") + 1;
  const signs = atob(dataUrl.slice(start, start + (most / 3) * 4));
  const bytes = new Uint8Array(signs.length);
  // Ten times as quick as `Uint8Array.from`, for which the page would stand still with each picture.
  for (let place = 0; place < signs.length; place++) bytes[place] = signs.charCodeAt(place);
  return bytes;
}
