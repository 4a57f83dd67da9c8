/** The browser compares some million letters a second, and what people order differs long before. */
const LETTERS = 200;

const comparing = (sensitivity: Intl.CollatorOptions["sensitivity"]) => {
  const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity });
  return (one: string, other: string): number => compare(one.slice(0, LETTERS), other.slice(0, LETTERS));
};

/** Whatever their case and accents. */
export const compareTexts = comparing("base");
export const compareTextsExactly = comparing("variant");
