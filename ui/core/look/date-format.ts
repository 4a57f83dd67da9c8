export type DateFormat = Pick<Intl.DateTimeFormat, "format" | "formatToParts">;

/** Made when it is first used: the browser takes longer for the first one than for a whole sidebar. */
export function dateFormat(locale: string | undefined, options: Intl.DateTimeFormatOptions): DateFormat {
  let made: Intl.DateTimeFormat | undefined;
  const format = () => {
    made ??= new Intl.DateTimeFormat(locale, options);
    return made;
  };
  return { format: (time) => format().format(time), formatToParts: (time) => format().formatToParts(time) };
}
