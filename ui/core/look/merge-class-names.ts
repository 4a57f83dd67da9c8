/** Joins class names, leaving out what is not there and what was said before. */
export function mergeClassNames(...names: (string | false | null | undefined)[]): string {
  return [...new Set(names.flatMap((name) => (name ? name.split(/\s+/).filter(Boolean) : [])))].join(" ");
}
