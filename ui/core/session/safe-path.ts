/** A path whose inserted ids and words cannot become parts of it. */
export const safePath = (parts: TemplateStringsArray, ...ids: readonly (string | number)[]): string =>
  String.raw({ raw: parts }, ...ids.map(encodeURIComponent));
