/** Up to so many characters, cut where a line or a word ends. */
const PARTS = /.{1,1000}(?:\n|$)|.{1,1000} |.{1,1000}/gsu;

/** A text as it was written. A long one is laid out part by part as it comes into view: some letters take the browser long. */
export function TextParts({ text }: { text: string }) {
  const parts = text.match(PARTS) ?? [];
  if (parts.length < 2) return text;
  return parts.map((part, index) => (
    <span key={index} className="written-part">
      {part}
    </span>
  ));
}
