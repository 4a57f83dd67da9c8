/** A template may name a long value a thousand times. */
const longestFilled = 1_000_000;

/** Puts values into `{{name.name}}`, all in one pass: a value that looks like a name stays as it is. */
export const fillTemplate = (
  template: string,
  values: object,
  write = (value: unknown) => String(value ?? ""),
): string => {
  let filled = 0;
  return template.replace(/\{\{\s*([\w.-]+)\s*\}\}/g, (_, path: string) => {
    let value: unknown = values;
    for (const name of path.split(".")) value = Object.hasOwn(Object(value), name) ? Object(value)[name] : undefined;
    const text = filled < longestFilled ? write(value) : "";
    filled += text.length;
    return text;
  });
};

/** A text that stands between quotation marks in JSON already. */
export const inJson = (value: unknown) => {
  const text = JSON.stringify(value ?? "");
  return typeof value === "object" && value !== null ? text : text.replace(/^"|"$/g, "");
};
