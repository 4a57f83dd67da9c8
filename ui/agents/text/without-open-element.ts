import { cutElements } from "../cut-elements";

const ELEMENTS = [
  ["[block:", "[/block]"],
  ["<antArtifact", "</antArtifact>"],
] as const;

/** The text of a reply that still comes in, up to a block or an artifact that has not ended yet. */
export function withoutOpenElement(text: string): string {
  let shown = text;
  for (const [opening, closing] of ELEMENTS) {
    let openAt = shown.length;
    cutElements(shown, opening, (start) => {
      const end = shown.indexOf(closing, start);
      if (end !== -1) return { end: end + closing.length };
      openAt = start;
      return "stop";
    });
    shown = shown.slice(0, openAt);
  }
  return shown;
}
