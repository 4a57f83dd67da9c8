/** A template, or many that are filled together, may name a long value a thousand times. */
export const roomForValues = () => ({ left: 1_000_000 });

/** Puts values into `{{name.name}}`, all in one pass: a value that looks like a name stays as it is. */
export const fillTemplate = (
  template: string,
  values: object,
  write = (value: unknown) => String(value ?? ""),
  room = roomForValues(),
): string =>
  template.replace(/\{\{\s*([\w.-]+)\s*\}\}/g, (_, path: string) => {
    let value: unknown = values;
    for (const name of path.split(".")) value = Object.hasOwn(Object(value), name) ? Object(value)[name] : undefined;
    const text = room.left > 0 ? write(value) : "";
    room.left -= text.length;
    return text;
  });

/** A text that stands between quotation marks in JSON already. */
export const inJson = (value: unknown) => {
  const text = JSON.stringify(value ?? "");
  return typeof value === "object" && value !== null ? text : text.replace(/^"|"$/g, "");
};
